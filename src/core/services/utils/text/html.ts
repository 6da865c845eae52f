import { stopEndlessStyles } from '@core/utils/clean-html/endless-styles';

export { decodeHTML, escapeHTML } from './escapes';

/** What a template holds is inert: no script in it runs and nothing is fetched. */
const template = document.createElement('template');

const TAG = /<[^>]+>/g;

/** A tag whose quoted values may hold ">". */
const WHOLE_TAG = /<[a-z/!](?:"[^"]*"|'[^']*'|[^"'<>])*>/.source;

const ENTITY = /&(?:#\d+|#x[\da-f]+|[a-z][a-z\d]*);/gi;

/** Closing tags and line breaks that end a word. Inline elements may stand in the middle of one. */
const END_OF_WORD = /<\/(?!(?:a|b|del|em|i|ins|s|small|span|strong|sub|sup|u)\s*>)[^>]+>|<br\s*\/?>/gi;

export function decodeHTMLEntities(text: string): string {
    return text.replace(ENTITY, entity => convertToElement(entity).textContent);
}

export function hasHTMLTags(text: string): boolean {
    return /<[a-z/!][^>]*>/i.test(text);
}

export function convertToElement(text: string): HTMLElement {
    const wrapper = template.content.ownerDocument.createElement('div');
    wrapper.innerHTML = stopEndlessStyles(text);

    return wrapper;
}

export function cleanTags(text: string, options: { singleLine?: boolean; trim?: boolean }): string {
    const content = convertToElement(text.replace(TAG, '')).textContent;

    return replaceNewLines(options.trim ? content.trim() : content, options.singleLine ? ' ' : '<br>');
}

/** The words alone, with each paragraph in a line of its own. */
export function getPlainLines(text: string): string {
    return text
        .split(END_OF_WORD)
        .map(line => cleanTags(line, { singleLine: true, trim: true }))
        .filter(Boolean)
        .join('\n');
}

export function formatHtmlLines(text: string): string {
    const paragraphs = text.includes('<p>') ? text : `<p>${text}</p>`;

    return hasHTMLTags(text) ? paragraphs : replaceNewLines(paragraphs, '<br>');
}

export function replaceNewLines(text: string, replacement: string): string {
    return text.replace(/\r\n|\r|\n/g, () => replacement);
}

/** Counts the way the site does, so that both agree on word limits. */
export function countWords(text: unknown): number {
    if (typeof text !== 'string') {
        return 0;
    }

    return decodeHTMLEntities(text.replace(END_OF_WORD, '$& ').replace(TAG, ''))
        .split(/[\p{Z}\p{Cc}—–]+/u)
        .filter(Boolean).length;
}

/** Marks what was searched for in the text between tags. Entities are left whole. */
export function highlightText(text: unknown, searchText: string): string {
    if (!text || typeof text !== 'string') {
        return '';
    }
    if (!searchText) {
        return text;
    }

    return text.replace(
        new RegExp(`(${WHOLE_TAG}|${ENTITY.source})|${escapeForRegex(searchText)}`, 'gi'),
        (match, markup?: string) => (markup ? match : `<mark class="matchtext">${match}</mark>`),
    );
}

export function getHTMLBodyContent(html: string): string {
    return /<body\b[^>]*>(.*)<\/body>/is.exec(html)?.[1] ?? html;
}

export function escapeForRegex(text: string): string {
    return text.replace(/[\\^$.*+?()[\]{}|/]/g, '\\$&');
}
