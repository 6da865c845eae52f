/**
 * The name of what is set aside while a text is edited. Nobody outside knows it, so no text and nothing that is pasted can
 * have the editor put something back that was never there.
 */
const ASIDE = `data-aside-${crypto.randomUUID().slice(0, 8)}`;

/** The tag that an element had, when the editor needs another one. Empty for an element that the text doesn't have. */
const TAG = `${ASIDE}_tag`;

/** What stands between two elements, such as a line break or a comment. Written as text, the editor would show it. */
const BEFORE = `${ASIDE}_before`;
const AFTER = `${ASIDE}_after`;

/** In a class, it tells two elements apart that the editor would take for one: it looks at tags, classes and styles only. */
const SELF = `${ASIDE}_self`;

/** Elements that do something by being in a page, whoever wrote them, and that nobody sees. */
const HIDDEN_ELEMENT = /^(script|style|link|meta|base|title|noscript|dialog|template|datalist|param)$/;

/** Attributes that run, fetch, take the focus, or mix up the names of the page's own elements and fields. */
const ACTIVE_ATTRIBUTE = /^(on[a-z]+|srcdoc|id|name|form|slot|autofocus|autoplay|popover)$/i;
const PLAIN_NAME = /^[\w:.-]+$/;

/** What can be written in. Elements of other names are media, fields and the like: they are shown as pictures. */
const INLINE =
    /^(a|abbr|acronym|b|bdi|bdo|big|br|cite|code|data|del|dfn|em|font|hr|i|img|ins|kbd|label|mark|nobr|q|rp|rt|ruby|s|samp|small|span|strike|strong|sub|sup|time|tt|u|var|wbr)$/;
const BLOCK =
    /^(address|article|aside|blockquote|caption|center|col|colgroup|dd|details|div|dl|dt|fieldset|figcaption|figure|footer|h[1-6]|header|hgroup|legend|li|main|menu|nav|ol|p|pre|section|summary|table|tbody|td|tfoot|th|thead|tr|ul)$/;

/** The editor would turn a whole cell into a list, so its text has a line of its own in there. */
const HOLDS_LINES = /^(td|th|dd|dt|caption|figcaption|blockquote|details|fieldset)$/;

/** Without a line break in it, nobody can write in an empty one. */
const NEEDS_LINE = /^(p|div|li|h[1-6]|td|th|dd|dt|blockquote|pre|figcaption|caption|summary)$/;
const LIST = /^(ul|ol|li)$/;
const VOID = /^(area|base|br|col|embed|hr|img|input|link|meta|param|source|track|wbr)$/;

/** What the editor writes for some tags. The first two stand for what is meant, so sites get those also for the others. */
const EDITED_NAMES: Record<string, string> = { strong: 'b', em: 'i', strike: 's', del: 's' };
const FORM_NAMES: Record<string, string> = { b: 'strong', i: 'em' };
const OTHER_INLINE = /^(big|label|mark|nobr|tt)$/;

/** Where a picture keeps its address on the site while it is shown from the device. */
export const ORIGINAL_SOURCE = 'data-original-src';

/** Everything that the browser writes between "<" and ">", and comments. */
const MARKUP = /<!--[\s\S]*?-->|<(\/?)([a-z][^\s>]*)((?: [^\s=>]+="[^"]*")*)>/gi;

/** The editor holds the caret's place with it. Between two letters it parts the words of some languages. */
const PLACE_HOLDER = /(^|>)\u200B+|\u200B+(?=<|$)/g;

const piecesAside: string[] = [];
const piecesByText = new Map<string, number>();

/**
 * Elements of a text to edit in the page. It isn't cleaned, because the form would lose what was cleaned away: instead
 * whatever could act in the page, or isn't known to the editor, is set aside, and comes back with `toFormHtml`.
 */
export function toEditable(html: string): DocumentFragment {
    const template = document.createElement('template');
    template.innerHTML = html;
    arrange(template.content);

    // Should an active element have been missed, none of the text enters the page. It can still be edited as HTML.
    if (!findWritten(template.content).every(isInert)) {
        const line = makeUnwritten('div');
        line.append(makeTextPicture(html, 'HTML'));
        template.content.replaceChildren(line);
    }

    return template.content;
}

/** Sets aside the frames and other active parts of pasted content, which is otherwise ready for the editor. */
export function setActivePartsAside(content: DocumentFragment): void {
    for (const element of findWritten(content)) {
        if (isKnown(element)) {
            setAttributesAside(element);
        } else {
            setElementAside(element, makePicture(element));
        }
    }
}

/** What the area holds as the form sends it: with the site's addresses, and with all that was set aside. */
export function toFormHtml(html: string): string {
    const ends: string[] = [];
    // The halves of a paragraph that was parted both have what stood before it.
    const written = new Set<string>();

    const writeGap = (index: string | undefined): string => {
        const gap = index ? piecesAside[Number(index)] : '';
        if (!gap.trim()) {
            return gap;
        }

        const isWritten = written.has(index!);
        written.add(index!);

        return isWritten ? '' : gap;
    };

    return html
        .replace(MARKUP, (markup: string, slash: string, name?: string, attributes = '') => {
            if (!name) {
                return markup;
            }
            if (slash) {
                return ends.pop() ?? '';
            }

            const isPlain = !attributes.includes(ASIDE);
            const piece = isPlain ? undefined : readAttribute(attributes, ASIDE);
            if (piece !== undefined) {
                return piecesAside[Number(piece)];
            }

            const tag = (isPlain ? undefined : readAttribute(attributes, TAG)) ?? FORM_NAMES[name] ?? name;
            const after = isPlain ? '' : writeGap(readAttribute(attributes, AFTER));
            if (!VOID.test(name)) {
                ends.push((tag && `</${tag}>`) + after);
            }

            const before = isPlain ? '' : writeGap(readAttribute(attributes, BEFORE));

            return before + (tag && `<${tag}${restoreAttributes(attributes)}>`) + (VOID.test(name) ? after : '');
        })
        .replace(PLACE_HOLDER, '$1');
}

/** Whether there is anything but blanks. */
export function hasContent(area: HTMLElement): boolean {
    return /[^\s\u200B]/.test(area.textContent) || !!area.querySelector('img');
}

export function holdsLines(element: Element): boolean {
    return [...element.children].some(({ localName }) => BLOCK.test(localName));
}

/** Gives an element another tag. Its content, its attributes and its place stay. */
export function changeTag(element: Element, tag: string, originalTag?: string): HTMLElement {
    const replacement = document.createElement(tag);
    for (const attribute of [...element.attributes]) {
        replacement.setAttributeNode(element.removeAttributeNode(attribute));
    }
    if (originalTag === undefined) {
        replacement.removeAttribute(TAG);
    } else {
        replacement.setAttribute(TAG, originalTag);
    }
    replacement.append(...element.childNodes);
    element.replaceWith(replacement);

    return replacement;
}

/** Makes elements what the editor expects: lines beside lines, or words beside words. */
function arrange(parent: Element | DocumentFragment): void {
    const name = parent instanceof Element ? parent.localName : undefined;
    const blocks = new Set<Node>();
    for (const child of [...parent.children]) {
        const arranged = arrangeElement(child);
        if (BLOCK.test(arranged.localName) || arranged.hasAttribute(SELF)) {
            blocks.add(arranged);
        }
    }

    if (blocks.size || !name || HOLDS_LINES.test(name)) {
        arrangeLines(parent, blocks);
    }
    if (parent instanceof Element) {
        tellApart(parent, !!blocks.size);
    }
    if (name && NEEDS_LINE.test(name) && ![...parent.childNodes].some(isVisible)) {
        parent.append(makeUnwritten('br'));
    }
}

/** Whether the editor may hold an element of this kind. */
function isKnown(element: Element): boolean {
    return !(element instanceof HTMLFormElement) && (INLINE.test(element.localName) || BLOCK.test(element.localName));
}

/** The elements that come from the text: all but the editor's placeholders. */
function findWritten(content: DocumentFragment): Element[] {
    return [...content.querySelectorAll(`:not([${ASIDE}])`)];
}

function isInert(element: Element): boolean {
    return isKnown(element) && ![...element.attributes].some(isActive);
}

function arrangeElement(element: Element): Element {
    if (element instanceof HTMLFormElement) {
        return setFormAside(element);
    }

    const { localName } = element;
    if (HIDDEN_ELEMENT.test(localName)) {
        return setElementAside(element, document.createElement('input'));
    }
    if (!isKnown(element)) {
        return setElementAside(element, makePicture(element));
    }

    setAttributesAside(element);
    const isSame = localName === 'strong' || localName === 'em';
    const tag = EDITED_NAMES[localName] ?? (OTHER_INLINE.test(localName) ? 'span' : undefined);
    const arranged = tag ? changeTag(element, tag, isSame ? undefined : localName) : element;
    arrange(arranged);

    return arranged;
}

/** Gives words between blocks a line of their own, and sets aside what is no word. */
function arrangeLines(parent: Element | DocumentFragment, blocks: ReadonlySet<Node>): void {
    let run: ChildNode[] = [];
    const endRun = (next: Element | null): void => {
        const previous = run.at(0)?.previousSibling as Element | null | undefined;
        if (run.some(isVisible)) {
            const line = makeUnwritten('div');
            parent.insertBefore(line, next);
            line.append(...run);
        } else if (run.length && (next || previous)) {
            const gap = toFormHtml(run.map(serialize).join(''));
            (next ?? previous)!.setAttribute(next ? BEFORE : AFTER, String(keepPiece(gap)));
            run.forEach(node => node.remove());
        }
        run = [];
    };

    for (const node of [...parent.childNodes]) {
        if (blocks.has(node)) {
            endRun(node as Element);
        } else {
            run.push(node);
        }
    }
    endRun(null);
}

let selfCount = 0;

function tellApart(element: Element, hasBlocks: boolean): void {
    const { localName } = element;
    const isInline = INLINE.test(localName);
    const isAlike =
        isInline && !hasBlocks
            ? localName === 'a' ||
              VOID.test(localName) ||
              [...element.attributes].every(({ name }) => /^(class|style)$/.test(name))
            : !hasBlocks || LIST.test(localName);

    if (!isAlike) {
        const written = element.getAttribute('class');
        element.setAttribute('class', `${written === null ? '' : `${written} `}${SELF}-${(selfCount += 1)}`);
    }
    if (isInline && hasBlocks) {
        // A link around paragraphs is a block itself.
        element.setAttribute(SELF, '');
    }
}

function isVisible(node: Node): boolean {
    return node instanceof Element
        ? !(node instanceof HTMLInputElement)
        : node instanceof Text && /[^ \t\r\n\f]/.test(node.data);
}

function serialize(node: Node): string {
    return node instanceof Element
        ? node.outerHTML
        : node instanceof Comment
          ? `<!--${node.data}-->`
          : node.textContent!;
}

function makeUnwritten(tag: string): HTMLElement {
    const element = document.createElement(tag);
    element.setAttribute(TAG, '');

    return element;
}

function keepPiece(html: string): number {
    const index = piecesByText.get(html) ?? piecesAside.push(html) - 1;
    piecesByText.set(html, index);

    return index;
}

function setElementAside(element: Element, placeholder: HTMLInputElement | HTMLImageElement): Element {
    if (placeholder instanceof HTMLInputElement) {
        placeholder.type = 'hidden';
    }
    placeholder.setAttribute(ASIDE, String(keepPiece(element.outerHTML)));
    element.replaceWith(placeholder);

    return placeholder;
}

/** A field named "children" or "localName" shadows that member of its form, so no member of the form is read. */
function setFormAside(form: HTMLFormElement): Element {
    // In the page's own document, the form's pictures would begin to load.
    const box = document.createElement('template').content.ownerDocument.createElement('div');
    Element.prototype.replaceWith.call(form, box);
    box.append(form);

    const picture = makeTextPicture(box.innerHTML, box.textContent.trim() || 'form');
    box.replaceWith(picture);

    return picture;
}

/** A placeholder that shows `label` and is saved as `html`. */
function makeTextPicture(html: string, label: string): HTMLImageElement {
    const picture = document.createElement('img');
    picture.alt = label;
    picture.setAttribute(ASIDE, String(keepPiece(html)));

    return picture;
}

/** Stands for a film, a frame, a field or a drawing, so that it can be passed, moved and deleted like a letter. */
function makePicture(element: Element): HTMLImageElement {
    const picture = document.createElement('img');
    const words = element.getAttribute('title') ?? element.getAttribute('aria-label') ?? element.textContent.trim();
    picture.alt = words || element.localName;

    if (element instanceof SVGSVGElement) {
        picture.src = `data:image/svg+xml,${encodeURIComponent(new XMLSerializer().serializeToString(element))}`;
    } else if (/^(video|audio|iframe|object|embed)$/.test(element.localName)) {
        picture.src = `data:image/svg+xml,${encodeURIComponent(PLAYER)}`;
    }

    return picture;
}

const PLAYER =
    '<svg xmlns="http://www.w3.org/2000/svg" width="160" height="90"><rect width="160" height="90" rx="8" fill="#59636e"/><path d="M66 27v36l32-18z" fill="#fff"/></svg>';

function setAttributesAside(element: Element): void {
    const attributes = [...element.attributes];
    if (!attributes.some(isActive)) {
        return;
    }

    // All of them, because their order is to stay.
    attributes.forEach(attribute => element.removeAttributeNode(attribute));
    for (const attribute of attributes) {
        if (isActive(attribute)) {
            element.setAttribute(`${ASIDE}-${attribute.name}`, attribute.value);
        } else {
            element.setAttributeNode(attribute);
        }
    }
}

function isActive({ name, value }: Attr): boolean {
    if (name.startsWith(ASIDE)) {
        return false;
    }

    // Browsers ignore blanks inside.
    return ACTIVE_ATTRIBUTE.test(name) || (PLAIN_NAME.test(name) && /javascript:/i.test(value.replace(/\s/g, '')));
}

function readAttribute(attributes: string, name: string): string | undefined {
    const start = attributes.indexOf(` ${name}="`);
    if (start < 0) {
        return undefined;
    }

    const valueStart = start + name.length + 3;

    return attributes.slice(valueStart, attributes.indexOf('"', valueStart));
}

const OWN_ATTRIBUTES = new RegExp(` (?:${TAG}|${BEFORE}|${AFTER}|${SELF})="[a-z\\d]*"`, 'g');
const OWN_CLASS = new RegExp(` class="${SELF}-\\d+"| ${SELF}-\\d+(?=")`, 'g');

function restoreAttributes(attributes: string): string {
    const restored = attributes.includes(ASIDE)
        ? attributes.replace(OWN_ATTRIBUTES, '').replace(OWN_CLASS, '').replaceAll(` ${ASIDE}-`, ' ')
        : attributes;
    const source = readAttribute(restored, ORIGINAL_SOURCE);

    return source === undefined
        ? restored
        : restored.replace(` ${ORIGINAL_SOURCE}="${source}"`, '').replace(/ src="[^"]*"/, () => ` src="${source}"`);
}
