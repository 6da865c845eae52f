/*
 * Reduces text from a content's parameters to the HTML that its semantics field permits. A field
 * with tags sends its text through the filter, which mends ampersands first, then cuts the text at
 * its angle brackets and rebuilds each permitted tag from its name and the attributes that pass. A
 * field without tags has its text escaped instead. Nothing is kept between calls: the patterns
 * with a global flag are used with replace and matchAll, which carry no position over to the next
 * text.
 */
import { CoreTextUtils } from '@core/services/utils/text';
import type { H5PSemanticsField } from './types';

const DEFAULT_TAGS = ['a', 'em', 'strong', 'cite', 'blockquote', 'code', 'ul', 'ol', 'li', 'dl', 'dt', 'dd'];

/** What comes along with a tag that a field allows. */
const FURTHER_TAGS: Record<string, string[]> = {
    table: ['tr', 'td', 'th', 'colgroup', 'col', 'thead', 'tbody', 'tfoot', 'figure', 'figcaption'],
    b: ['strong'],
    i: ['em'],
    ul: ['li'],
    ol: ['li'],
    del: ['s'],
    strike: ['s'],
};

const ALLOWED_STYLEABLE_TAGS = ['span', 'p', 'div', 'h1', 'h2', 'h3', 'table', 'col', 'figure', 'td', 'th', 'li'];
const ALLOWED_SCHEMES = ['ftp', 'http', 'https', 'mailto'];

const SIZE = '[0-9.]+(em|px|%)';
const COLOR = '(#[a-f0-9]{6}|rgba?\\([0-9, ]+\\))';
const STYLES = {
    size: `font-size: *${SIZE} *`,
    family: 'font-family: *[-a-z0-9," ]+',
    color: `color: *${COLOR} *`,
    background: `background-color: *${COLOR} *`,
    spacing: `letter-spacing: *${SIZE} *`,
    height: 'line-height: *[0-9.]+(em|px|%|) *',
};
const ALIGNMENT = 'text-align: *(center|left|right)';

/** An angle bracket that opens nothing, a comment, a tag, or a bracket that closes nothing. */
const PIECES = /<(?=[^a-zA-Z!/])|<!--.*?-->|<[^>]*(?:>|$)|>/g;

const TAG = /^<\s*(\/\s*)?([a-zA-Z0-9-]+)\s*([^>]*)>?|^<!--.*?-->$/;
const ATTRIBUTE = /([a-z][\w:-]*)(?:\s*=\s*("[^"]*"|'[^']*'|[^\s"'>]+))?/gi;

/** Attributes that run or show something else, whatever their value. */
const FORBIDDEN_ATTRIBUTES = /^(on.*|srcdoc|formaction)$/i;

/** Attributes with words in them, which may have a colon: "Figure 1: the reeds". */
const WORDS = /^(alt|title|aria-label)$/i;

/** A text as its field allows it: with some tags, or none. */
export function validateText(value: unknown, { tags, font = {}, maxLength }: H5PSemanticsField): string {
    let text = typeof value === 'string' ? value : '';

    if (tags) {
        const allowed = ['div', 'span', 'p', 'br', ...tags, ...tags.flatMap(tag => FURTHER_TAGS[tag] ?? [])];
        // A flag in the field's font opens one pattern: with { color: true }, 'color: #ff0000'
        // passes and 'font-size: 2em' does not. Alignment needs no flag.
        const styles = Object.entries(STYLES)
            .filter(([flag]) => font[flag as keyof typeof STYLES])
            .map(([, style]) => style);
        text = filterXss(
            text,
            allowed,
            [...styles, ALIGNMENT].map(style => new RegExp(`^${style};?$`, 'i')),
        );
    } else {
        text = CoreTextUtils.escapeHTML(text, false);
    }

    return maxLength === undefined ? text : text.substring(0, maxLength);
}

export function filterXss(text: string, allowedTags = DEFAULT_TAGS, allowedStyles: RegExp[] = []): string {
    // The order matters: all remaining ampersands are encoded first, and then those that begin a
    // well-formed entity are restored. 'a & b &lt; c' becomes 'a &amp; b &lt; c', and '&#X0041;'
    // becomes '&#x41;'.
    return text
        .replace(/&\s*\{[^}]*(\}\s*;?|$)/g, '')
        .replaceAll('&', '&amp;')
        .replace(/&amp;#([0-9]+;)/g, '&#$1')
        .replace(/&amp;#[Xx]0*((?:[0-9A-Fa-f]{2})+;)/g, '&#x$1')
        .replace(/&amp;([A-Za-z][A-Za-z0-9]*;)/g, '&$1')
        .replace(PIECES, piece => cleanPiece(piece, allowedTags, allowedStyles));
}

function cleanPiece(piece: string, allowedTags: string[], allowedStyles: RegExp[]): string {
    if (piece === '>') {
        return '&gt;';
    }
    if (piece === '<') {
        return '&lt;';
    }

    const match = TAG.exec(piece);
    // A comment matches without a tag name and so gets '!--', which a caller has to list among the
    // allowed tags for comments to stay.
    const [, slash, tag = '!--', rest = ''] = match ?? [];
    if (!match || !allowedTags.includes(tag.toLowerCase())) {
        return '';
    }
    if (tag === '!--') {
        return piece;
    }
    if (slash) {
        return `</${tag}>`;
    }

    // A closing slash is cut off so that it doesn't count among the attributes. The difference
    // between the two strings then tells whether to write it again, as for 'br /'.
    const attributes = rest.replace(/(\s?)\/\s*$/, '$1');
    // With an empty list no style can pass, so a tag that isn't styleable loses its style
    // attribute whole.
    const cleaned = filterXssAttributes(attributes, ALLOWED_STYLEABLE_TAGS.includes(tag) ? allowedStyles : []);

    return `<${[tag, ...cleaned].join(' ')}${attributes === rest ? '' : ' /'}>`;
}

function filterXssAttributes(text: string, allowedStyles: RegExp[]): string[] {
    return [...text.matchAll(ATTRIBUTE)]
        .filter(([, name]) => !FORBIDDEN_ATTRIBUTES.test(name))
        .map(([, name, quoted]) => {
            const value = quoted?.replace(/^(["'])(.*)\1$/s, '$2');
            if (value === undefined) {
                return name;
            }
            if (name.toLowerCase() !== 'style') {
                return `${name}="${WORDS.test(name) ? CoreTextUtils.escapeHTML(value, false) : filterXssBadProtocol(value)}"`;
            }

            // Decoded before the split, because the semicolon of an entity such as &quot; would
            // otherwise cut a font name in two. With only the color flag set, 'color: #ff0000;
            // position: fixed' leaves 'color: #ff0000'.
            const styles = CoreTextUtils.decodeHTMLEntities(value)
                .split(';')
                .map(style => style.trim())
                .filter(style => allowedStyles.some(allowed => allowed.test(style)));

            return styles.length ? `style="${CoreTextUtils.escapeHTML(styles.join('; '), false)}"` : '';
        })
        .map(attribute => attribute.replace(/[<>]/g, ''))
        .filter(attribute => attribute);
}

/**
 * Decoding comes first so that a scheme written with entities, such as 'java&#115;cript:', is seen
 * for what it is. The result is encoded again for its place between double quotes.
 */
function filterXssBadProtocol(value: string): string {
    return CoreTextUtils.escapeHTML(stripDangerousProtocols(CoreTextUtils.decodeHTMLEntities(value)), false);
}

/** Takes away everything before a colon that names no harmless scheme. */
export function stripDangerousProtocols(uri: string): string {
    // Browsers pass over these.
    let rest = uri.replace(/[\x00-\x1f]/g, '');

    // Repeats because another scheme may follow the one removed: 'x:javascript:y' becomes
    // 'javascript:y' and then 'y'. A colon after a slash, question mark or hash belongs to no
    // scheme, so 'a/b:c' stays as it is.
    for (;;) {
        const colon = rest.indexOf(':');
        const scheme = rest.substring(0, colon);
        if (colon <= 0 || /[/?#]/.test(scheme) || ALLOWED_SCHEMES.includes(scheme.trim().toLowerCase())) {
            return rest;
        }
        rest = rest.substring(colon + 1);
    }
}
