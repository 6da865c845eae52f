import { cleanHtml } from '@core/utils/clean-html';

/** The attributes that carry meaning. All others only reflect the styling of the source, and are removed. */
const KEPT_ATTRIBUTE = /^(href|src|alt|title|dir|colspan|rowspan|start|reversed|controls|data-original-src)$/;

/** The CSS properties that other editors use for bold, italic and underlined text. */
const STYLES = ['font-weight', 'font-style', 'text-decoration'];
const NO_STYLE = /^(normal|400|none)$/;

/** Squire puts this comment before content that is copied from one of the app's editors. */
const EDITOR_MARKER = '<!-- squire -->';

export interface Pasted {
    content: DocumentFragment;

    /** Pictures that were embedded as data URLs. */
    pictures: File[];

    /** Whether pictures were dropped because only the source program can read their URLs. */
    hasLostPictures: boolean;
}

/** Cleans pasted HTML. Text, lists, tables, links and emphasis are kept; fonts and colours are removed. */
export async function cleanPasted(html: string): Promise<Pasted> {
    const content = await cleanHtml(html);

    if (!html.includes(EDITOR_MARKER)) {
        readLists(content);
        const levels = readLevels(content);
        content.querySelectorAll('style, script').forEach(element => element.remove());
        content.querySelectorAll('*').forEach(removeStyling);
        nestLists(content, levels);
    }

    return { content, ...(await takePictures(content)) };
}

function removeStyling(element: Element): void {
    const { style } = element as HTMLElement;
    const styles = STYLES.map(name => [name, style.getPropertyValue(name)]).filter(([, value]) => value);
    // Some editors wrap a whole text in `<b>` and cancel that with `font-weight: normal`.
    const isUndone = /^(b|strong|i|em)$/.test(element.localName) && styles.some(([, value]) => NO_STYLE.test(value));

    for (const { name } of [...element.attributes]) {
        if (!KEPT_ATTRIBUTE.test(name)) {
            element.removeAttribute(name);
        }
    }
    if (isUndone || element.matches('font, div:has(> p, > div, > ul, > ol, > table)')) {
        element.replaceWith(...element.childNodes);
    } else if (element.localName === 'span') {
        const keptStyles = styles.filter(([, value]) => !NO_STYLE.test(value));
        keptStyles.forEach(([name, value]) => style.setProperty(name, value));
        if (!keptStyles.length) {
            element.replaceWith(...element.childNodes);
        }
    }
}

/** Converts the lists of word processors that write each item as a paragraph starting with its bullet or number. */
function readLists(content: DocumentFragment): void {
    for (const paragraph of content.querySelectorAll('p[style*="mso-list"]')) {
        const marker = [...paragraph.querySelectorAll('[style*="mso-list"]')].find(({ attributes }) =>
            /mso-list:\s*ignore/i.test(attributes.getNamedItem('style')!.value),
        );
        const tag = /^\W*[\da-z]{1,4}[.)]/i.test(marker?.textContent ?? '') ? 'ol' : 'ul';
        marker?.remove();

        const item = document.createElement('li');
        item.setAttribute('style', paragraph.getAttribute('style')!);
        item.append(...paragraph.childNodes);
        const list = document.createElement(tag);
        list.append(item);
        paragraph.replaceWith(list);
    }
}

/**
 * Reads the nesting levels that list items declare. Some programs don't nest their lists: they put all items into one
 * flat list, or each item into a list of its own.
 */
function readLevels(content: DocumentFragment): Map<Element, number> {
    const items = [...content.querySelectorAll('ul > li, ol > li')].map(item => {
        const [, level] = /mso-list:[^;]*level(\d)/i.exec(item.getAttribute('style') ?? '') ?? [];

        return [item, Number(level ?? /^\d$/.exec(item.ariaLevel ?? '')?.[0])] as const;
    });

    return new Map(items.filter(([, level]) => level));
}

function nestLists(content: DocumentFragment, levels: ReadonlyMap<Element, number>): void {
    const first = Math.min(...levels.values());
    for (const [item, level] of levels) {
        const place = `${':is(ul, ol) '.repeat(level - first + 1)}li`;
        const tag = item.parentElement!.localName;
        while (!item.matches(place)) {
            const list = document.createElement(tag);
            item.replaceWith(list);
            list.append(item);
        }
    }

    for (const list of content.querySelectorAll('ul, ol')) {
        const previous = list.previousElementSibling;
        const isDeeper = list.firstElementChild?.matches('ul, ol');
        // A list with several items is a separate list. One with a single item continues the previous list.
        const isNextItem = previous?.localName === list.localName && list.childElementCount === 1;
        if ((isDeeper || isNextItem) && previous?.matches('ul, ol') && levels.has(list.querySelector('li')!)) {
            previous.append(...list.childNodes);
            list.remove();
        }
    }
}

/**
 * Removes the pictures that have no web URL, and returns the embedded ones as files: they would make the text megabytes
 * long.
 */
async function takePictures(content: DocumentFragment): Promise<Omit<Pasted, 'content'>> {
    const pictures: File[] = [];
    let hasLostPictures = false;

    for (const picture of content.querySelectorAll('img')) {
        const source = picture.getAttribute('src') ?? '';
        if (/^https?:/i.test(source)) {
            continue;
        }

        const file = readDataUrl(source);
        if (file) {
            pictures.push(file);
        } else {
            hasLostPictures = true;
        }
        picture.remove();
    }

    return { pictures, hasLostPictures };
}

function readDataUrl(url: string): File | undefined {
    const [, type, extension, data] = /^data:(image\/(\w+))[^,]*;base64,(.+)$/is.exec(url) ?? [];
    if (!data) {
        return undefined;
    }

    const bytes = Uint8Array.from(atob(data), letter => letter.charCodeAt(0));

    return new File([bytes], `picture.${extension}`, { type });
}
