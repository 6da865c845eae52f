/**
 * Markup that is unsafe or unknown to the editor is "set aside" during editing: it is replaced by a placeholder, and
 * `toFormHtml` restores it. This attribute marks a placeholder, and is the prefix of the editor's other attributes. The
 * name is random, so that no loaded or pasted text can forge a placeholder.
 */
const ASIDE = `data-aside-${crypto.randomUUID().slice(0, 8)}`;

/** Holds an element's original tag if the editor needs another one. Empty for an element that the editor has added. */
const TAG = `${ASIDE}_tag`;

/**
 * These refer to the white space and comments before and after a block. Left in place, the editor would show them as
 * text.
 */
const BEFORE = `${ASIDE}_before`;
const AFTER = `${ASIDE}_after`;

/**
 * As a prefix of a unique class, keeps Squire from merging two elements: it compares only tags, classes and styles. As
 * an attribute, marks an inline element that contains blocks.
 */
const DISTINCT = `${ASIDE}_self`;

/** Invisible elements, most of which take effect as soon as they are in a page. */
const HIDDEN_ELEMENT = /^(script|style|link|meta|base|title|noscript|dialog|template|datalist|param)$/;

/** Attributes that run code, load content, take the focus, or clash with the ids and field names of the app's page. */
const ACTIVE_ATTRIBUTE = /^(on[a-z]+|srcdoc|id|name|form|slot|autofocus|autoplay|popover)$/i;
const PLAIN_NAME = /^[\w:.-]+$/;

/** The elements that can be edited. All others, such as media and form fields, are shown as placeholder images. */
const INLINE =
    /^(a|abbr|acronym|b|bdi|bdo|big|br|cite|code|data|del|dfn|em|font|hr|i|img|ins|kbd|label|mark|nobr|q|rp|rt|ruby|s|samp|small|span|strike|strong|sub|sup|time|tt|u|var|wbr)$/;
const BLOCK =
    /^(address|article|aside|blockquote|caption|center|col|colgroup|dd|details|div|dl|dt|fieldset|figcaption|figure|footer|h[1-6]|header|hgroup|legend|li|main|menu|nav|ol|p|pre|section|summary|table|tbody|td|tfoot|th|thead|tr|ul)$/;

/**
 * Elements whose text is wrapped in a block. Without it, Squire would turn the whole element, such as a cell, into a
 * list.
 */
const HOLDS_LINES = /^(td|th|dd|dt|caption|figcaption|blockquote|details|fieldset)$/;

/** Blocks that need a `<br>` when they are empty, or the user can't put the caret into them. */
const NEEDS_LINE = /^(p|div|li|h[1-6]|td|th|dd|dt|blockquote|pre|figcaption|caption|summary)$/;
const LIST = /^(ul|ol|li)$/;
const VOID = /^(area|base|br|col|embed|hr|img|input|link|meta|param|source|track|wbr)$/;

/**
 * The tags that Squire needs in place of others. When the text is saved, `FORM_NAMES` turns every `b` and `i` into the
 * semantic `strong` and `em`.
 */
const EDITED_NAMES: Record<string, string> = { strong: 'b', em: 'i', strike: 's', del: 's' };
const FORM_NAMES: Record<string, string> = { b: 'strong', i: 'em' };
const OTHER_INLINE = /^(big|label|mark|nobr|tt)$/;

/** The attribute that holds a picture's URL on the site while `src` points to the copy on the device. */
export const ORIGINAL_SOURCE = 'data-original-src';

/** Matches the tags and comments in HTML that the browser has serialised. */
const MARKUP = /<!--[\s\S]*?-->|<(\/?)([a-z][^\s>]*)((?: [^\s=>]+="[^"]*")*)>/gi;

/**
 * Matches the zero-width spaces that Squire inserts as caret placeholders. Those between two letters are not matched,
 * because they separate words in some languages.
 */
const CARET_PLACEHOLDER = /(^|>)\u200B+|\u200B+(?=<|$)/g;

const piecesAside: string[] = [];
const piecesByText = new Map<string, number>();

/**
 * Converts HTML into elements that are safe to edit in the page. The HTML isn't cleaned, because the form would lose
 * the removed markup. Instead, markup that is active or unknown to the editor is set aside, and `toFormHtml` restores
 * it.
 */
export function toEditable(html: string): DocumentFragment {
    const template = document.createElement('template');
    template.innerHTML = html;
    arrange(template.content);

    // Should an active element have been missed, none of the text enters the page. It can still be edited as HTML.
    if (!findContentElements(template.content).every(isInert)) {
        const line = makeEditorOnlyElement('div');
        line.append(makeTextPlaceholder(html, 'HTML'));
        template.content.replaceChildren(line);
    }

    return template.content;
}

/** Sets aside the frames and other active parts of pasted content, which is otherwise ready for the editor. */
export function setActivePartsAside(content: DocumentFragment): void {
    for (const element of findContentElements(content)) {
        if (isKnown(element)) {
            setAttributesAside(element);
        } else {
            setElementAside(element, makePlaceholder(element));
        }
    }
}

/** Converts the area's HTML into the form's value: restores the site's URLs and all markup that was set aside. */
export function toFormHtml(html: string): string {
    const ends: string[] = [];
    // When a paragraph is split, both halves refer to the markup that preceded it. That markup is written only once.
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
        .replace(CARET_PLACEHOLDER, '$1');
}

/** Whether the area contains a picture or any text other than white space. */
export function hasContent(area: HTMLElement): boolean {
    return /[^\s\u200B]/.test(area.textContent) || !!area.querySelector('img');
}

export function holdsLines(element: Element): boolean {
    return [...element.children].some(({ localName }) => BLOCK.test(localName));
}

/** Replaces an element with one that has another tag, and the same content and attributes. */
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

/** Restructures an element as Squire expects it: its children are either all blocks or all inline. */
function arrange(parent: Element | DocumentFragment): void {
    const name = parent instanceof Element ? parent.localName : undefined;
    const blocks = new Set<Node>();
    for (const child of [...parent.children]) {
        const arranged = arrangeElement(child);
        if (BLOCK.test(arranged.localName) || arranged.hasAttribute(DISTINCT)) {
            blocks.add(arranged);
        }
    }

    if (blocks.size || !name || HOLDS_LINES.test(name)) {
        arrangeLines(parent, blocks);
    }
    if (parent instanceof Element) {
        preventMerging(parent, !!blocks.size);
    }
    if (name && NEEDS_LINE.test(name) && ![...parent.childNodes].some(isVisible)) {
        parent.append(makeEditorOnlyElement('br'));
    }
}

/** Whether the editor may hold an element of this kind. */
function isKnown(element: Element): boolean {
    return !(element instanceof HTMLFormElement) && (INLINE.test(element.localName) || BLOCK.test(element.localName));
}

/** The elements that come from the text: all but the editor's placeholders. */
function findContentElements(content: DocumentFragment): Element[] {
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
        return setElementAside(element, makePlaceholder(element));
    }

    setAttributesAside(element);
    const isSame = localName === 'strong' || localName === 'em';
    const tag = EDITED_NAMES[localName] ?? (OTHER_INLINE.test(localName) ? 'span' : undefined);
    const arranged = tag ? changeTag(element, tag, isSame ? undefined : localName) : element;
    arrange(arranged);

    return arranged;
}

/** Wraps inline content between blocks in a block of its own, and sets aside the invisible nodes between blocks. */
function arrangeLines(parent: Element | DocumentFragment, blocks: ReadonlySet<Node>): void {
    let run: ChildNode[] = [];
    const endRun = (next: Element | null): void => {
        const previous = run.at(0)?.previousSibling as Element | null | undefined;
        if (run.some(isVisible)) {
            const line = makeEditorOnlyElement('div');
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

let distinctCount = 0;

function preventMerging(element: Element, hasBlocks: boolean): void {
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
        element.setAttribute('class', `${written === null ? '' : `${written} `}${DISTINCT}-${(distinctCount += 1)}`);
    }
    if (isInline && hasBlocks) {
        // An inline element around blocks, such as a link around paragraphs, is treated as a block.
        element.setAttribute(DISTINCT, '');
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

function makeEditorOnlyElement(tag: string): HTMLElement {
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

    const picture = makeTextPlaceholder(box.innerHTML, box.textContent.trim() || 'form');
    box.replaceWith(picture);

    return picture;
}

/** A placeholder that shows `label` and is saved as `html`. */
function makeTextPlaceholder(html: string, label: string): HTMLImageElement {
    const picture = document.createElement('img');
    picture.alt = label;
    picture.setAttribute(ASIDE, String(keepPiece(html)));

    return picture;
}

/**
 * Creates the placeholder for a video, frame, field or drawing. As an image, it can be moved and deleted like a
 * character.
 */
function makePlaceholder(element: Element): HTMLImageElement {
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

    // Removes all attributes and adds them again, to preserve their order.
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

    // Browsers ignore tabs and line breaks inside "javascript:".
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

const OWN_ATTRIBUTES = new RegExp(` (?:${TAG}|${BEFORE}|${AFTER}|${DISTINCT})="[a-z\\d]*"`, 'g');
const OWN_CLASS = new RegExp(` class="${DISTINCT}-\\d+"| ${DISTINCT}-\\d+(?=")`, 'g');

function restoreAttributes(attributes: string): string {
    const restored = attributes.includes(ASIDE)
        ? attributes.replace(OWN_ATTRIBUTES, '').replace(OWN_CLASS, '').replaceAll(` ${ASIDE}-`, ' ')
        : attributes;
    const source = readAttribute(restored, ORIGINAL_SOURCE);

    return source === undefined
        ? restored
        : restored.replace(` ${ORIGINAL_SOURCE}="${source}"`, '').replace(/ src="[^"]*"/, () => ` src="${source}"`);
}
