import { cleanHtml } from '@core/utils/clean-html';

/** What says something. All other attributes are the looks of the place where a text comes from. */
const MEANING = /^(href|src|alt|title|dir|colspan|rowspan|start|reversed|controls|data-original-src)$/;

/** The styles by which editors write bold, italic and underlined words. */
const STYLES = ['font-weight', 'font-style', 'text-decoration'];
const NO_STYLE = /^(normal|400|none)$/;

/** The library writes it before what is copied out of an editor. */
const OWN = '<!-- squire -->';

export interface Pasted {
    content: DocumentFragment;

    /** Pictures that no address leads to. */
    pictures: File[];

    /** Whether there were pictures that only the program can read where they come from. */
    hasLostPictures: boolean;
}

/** What comes from word processors and pages keeps its words, lists, tables, links and styles, but no fonts and colours. */
export async function cleanPasted(html: string): Promise<Pasted> {
    const content = await cleanHtml(html);

    if (!html.includes(OWN)) {
        readLists(content);
        const levels = readLevels(content);
        content.querySelectorAll('style, script').forEach(element => element.remove());
        content.querySelectorAll('*').forEach(clearLooks);
        nestLists(content, levels);
    }

    return { content, ...(await takePictures(content)) };
}

function clearLooks(element: Element): void {
    const { style } = element as HTMLElement;
    const styles = STYLES.map(name => [name, style.getPropertyValue(name)]).filter(([, value]) => value);
    // Some editors write a whole text as bold, and then that it isn't.
    const isUndone = /^(b|strong|i|em)$/.test(element.localName) && styles.some(([, value]) => NO_STYLE.test(value));

    for (const { name } of [...element.attributes]) {
        if (!MEANING.test(name)) {
            element.removeAttribute(name);
        }
    }
    if (isUndone || element.matches('font, div:has(> p, > div, > ul, > ol, > table)')) {
        element.replaceWith(...element.childNodes);
    } else if (element.localName === 'span') {
        const said = styles.filter(([, value]) => !NO_STYLE.test(value));
        said.forEach(([name, value]) => style.setProperty(name, value));
        if (!said.length) {
            element.replaceWith(...element.childNodes);
        }
    }
}

/** A well-known word processor writes lists as paragraphs that begin with their bullet or number. */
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

/** The levels of items, where these tell them: some programs write all on the first one, or each in a list of its own. */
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
        // Who writes several items into a list means a list.
        const isNextItem = previous?.localName === list.localName && list.childElementCount === 1;
        if ((isDeeper || isNextItem) && previous?.matches('ul, ol') && levels.has(list.querySelector('li')!)) {
            previous.append(...list.childNodes);
            list.remove();
        }
    }
}

/** A picture that is written as text would make the text megabytes long. */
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
