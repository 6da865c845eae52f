/**
 * The name of what is set aside while a text is edited. Nobody outside knows it, so no text and nothing that is pasted can
 * have the editor put something back that was never there.
 */
const ASIDE = `data-aside-${crypto.randomUUID().slice(0, 8)}`;

/** Elements that do something by being in a page, whoever wrote them. */
const ACTIVE_ELEMENT = /^(script|style|link|meta|base|title|noscript|dialog)$/i;

/** Attributes that run, fetch, take the focus, or mix up the names of the page's own elements and fields. */
const ACTIVE_ATTRIBUTE = /^(on[a-z]+|srcdoc|id|name|form|slot|autofocus|autoplay|popover)$/i;
const FRAME = /^(iframe|frame|embed|object)$/i;
const FRAME_ADDRESS = /^(src|data)$/i;
const PLAIN_NAME = /^[\w:.-]+$/;

/** Where a picture keeps its address on the site while it is shown from the device. */
export const ORIGINAL_SOURCE = 'data-original-src';

/** Everything that the browser writes between "<" and ">", and comments. */
const TAG = /<!--[\s\S]*?-->|<(\/?)([a-z][^\s>]*)((?: [^\s=>]+="[^"]*")*)>/gi;
const NEW_NAMES: Record<string, string> = { b: 'strong', i: 'em' };

/** What counts as content without a word. */
const MEDIA = 'img, video, audio, iframe, object, embed, svg, math';

const elementsAside: string[] = [];

/**
 * Elements of a text to edit in the page. It isn't cleaned, because the form would lose what was cleaned away: instead
 * whatever could act in the page is set aside, and comes back with `toFormHtml`.
 */
export function toEditable(html: string): DocumentFragment {
    const template = document.createElement('template');
    template.innerHTML = html;
    const { content } = template;

    for (const element of content.querySelectorAll('*')) {
        if (!content.contains(element)) {
            continue;
        }

        if (ACTIVE_ELEMENT.test(element.localName) || customElements.get(element.localName)) {
            setElementAside(element);
        } else {
            setAttributesAside(element);
        }
    }

    return content;
}

/** The text as the form sends it: with the site's addresses, and with all that was set aside. */
export function toFormHtml(area: HTMLElement): string {
    return area.innerHTML.replace(TAG, (tag: string, slash: string, name?: string, attributes?: string) => {
        if (!name) {
            return tag;
        }
        if (name === ASIDE) {
            return slash ? '' : elementsAside[Number(/ title="(\d+)"/.exec(attributes!)![1])];
        }

        return `<${slash}${NEW_NAMES[name] ?? name}${restoreAttributes(attributes!)}>`;
    });
}

export function hasContent(area: HTMLElement): boolean {
    return !!area.textContent?.trim() || !!area.querySelector(MEDIA);
}

function setElementAside(element: Element): void {
    const placeholder = document.createElement(ASIDE);
    placeholder.hidden = true;
    placeholder.title = String(elementsAside.push(element.outerHTML) - 1);
    element.replaceWith(placeholder);
}

function setAttributesAside(element: Element): void {
    const attributes = [...element.attributes];
    if (!attributes.some(attribute => isActive(element, attribute))) {
        return;
    }

    // All of them, because their order is to stay.
    attributes.forEach(attribute => element.removeAttributeNode(attribute));
    for (const attribute of attributes) {
        if (isActive(element, attribute)) {
            element.setAttribute(`${ASIDE}-${attribute.name}`, attribute.value);
        } else {
            element.setAttributeNode(attribute);
        }
    }
}

function isActive(element: Element, { name, value }: Attr): boolean {
    return (
        ACTIVE_ATTRIBUTE.test(name) ||
        (FRAME.test(element.localName) && FRAME_ADDRESS.test(name)) ||
        // Browsers ignore blanks inside.
        (PLAIN_NAME.test(name) && /javascript:/i.test(value.replace(/\s/g, '')))
    );
}

function restoreAttributes(attributes: string): string {
    const restored = attributes.replaceAll(` ${ASIDE}-`, ' ');
    const [whole, source] = new RegExp(` ${ORIGINAL_SOURCE}="([^"]*)"`).exec(restored) ?? [];

    return whole ? restored.replace(whole, '').replace(/ src="[^"]*"/, () => ` src="${source}"`) : restored;
}
