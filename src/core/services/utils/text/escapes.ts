// Without the document, for what also runs outside of pages.

const ESCAPED_CHARACTERS: Record<string, string> = {
    '&': '&amp;',
    '<': '&lt;',
    '>': '&gt;',
    '"': '&quot;',
    "'": '&#039;',
};

/**
 * The table turned around, from entity back to character.
 */
const CHARACTERS = Object.fromEntries(
    Object.entries(ESCAPED_CHARACTERS).map(([character, entity]) => [entity, character]),
);

export function escapeHTML(text: unknown, doubleEncode: boolean): string {
    if (text === undefined || text === null || Number.isNaN(text)) {
        return '';
    }

    // Without `doubleEncode`, an ampersand that starts one of the five known entities stays, while
    // the one in "&nbsp;" is still escaped.
    const escapable = doubleEncode ? /[&<>"']/g : /&(?!(?:amp|lt|gt|quot|#039);)|[<>"']/g;

    return String(text).replace(escapable, character => ESCAPED_CHARACTERS[character]);
}

export function decodeHTML(text: string): string {
    // One pass only, so "&amp;lt;" gives "&lt;" and not "<".
    return text.replace(/&(?:amp|lt|gt|quot|#039);/g, entity => CHARACTERS[entity]);
}
