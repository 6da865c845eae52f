/*
 * Works on plain strings and numbers: shortening, matching, filling in, decoding, rounding,
 * parsing and finding long characters. The functions keep no state between calls. Broken input
 * mostly comes back unchanged or as a default, but `parseJSON` throws when it has none.
 */
import { CoreError } from '@core/classes/errors/error';
import { Translate } from '@core/singletons/translate';
import { formatFloat } from '@core/utils/numbers';
import { escapeForRegex } from './html';

/** One for each power of 1024. */
const SIZE_UNITS = ['core.sizeb', 'core.sizekb', 'core.sizemb', 'core.sizegb', 'core.sizetb'];

/** Characters outside the Basic Multilingual Plane, which take four bytes in UTF-8. */
const LONG_UNICODE = /[\u{10000}-\u{10FFFF}]/gu;

export function shortenText(text: string, length: number): string {
    if (text.length <= length) {
        return text;
    }

    const cut = text.slice(0, length);
    // With a length of 8, "Hello big world" is cut to "Hello bi" and then to "Hello". A space at
    // the very start doesn't count, as nothing would be left.
    const lastSpace = cut.lastIndexOf(' ');
    // The end may have cut a long character in two.
    const whole = lastSpace > 0 ? cut.slice(0, lastSpace) : cut.replace(/[\uD800-\uDBFF]$/, '');

    return `${whole}&hellip;`;
}

export function matchesGlob(text: string, pattern: string): boolean {
    const marked = pattern
        .replaceAll('**', '%RECURSIVE_MATCH%')
        .replaceAll('*', '%LOCAL_MATCH%')
        .replaceAll('?', '%CHARACTER_MATCH%');
    const expression = escapeForRegex(marked)
        .replaceAll('%RECURSIVE_MATCH%', '.*')
        .replaceAll('%LOCAL_MATCH%', '[^/]*')
        .replaceAll('%CHARACTER_MATCH%', '[^/]');

    return new RegExp(`^${expression}$`).test(text);
}

export function replaceArguments(text: string, replacements: Record<string, unknown>, encoding?: 'uri'): string {
    return text.replace(/{{([^}]+)}}/g, (_, name: string) => {
        // A missing or null value leaves an empty text, while 0 and false are written out.
        const value = String(replacements[name.trim()] ?? '');

        return encoding ? encodeURIComponent(value) : value;
    });
}

export function decodeOrKeep(text: string, decode: (text: string) => string): string {
    try {
        return decode(text);
    } catch {
        return text;
    }
}

/** Shifts the decimal point in the number's text, where fractions held in base two can't spoil the last digit. */
export function roundToDecimals(value: number, decimals: number): number {
    // 1.005 with two decimals becomes "1.005e2", which is 100.5, then 101, then 1.01. Multiplying
    // by 100 would give slightly less than 100.5 and round down.
    return shift(Math.round(shift(value, decimals)), -decimals);
}

function shift(value: number, places: number): number {
    // Very small or large numbers already have an exponent in their text, so the places are added
    // to it: "1e-7" moved by 2 becomes "1e-5".
    const [digits, exponent = 0] = String(value).split('e');

    return Number(`${digits}e${Number(exponent) + places}`);
}

export function bytesToSize(bytes: number | null | undefined, precision: number): string {
    // The negated comparison also catches NaN.
    if (bytes === undefined || bytes === null || !(bytes >= 0)) {
        return Translate.instant('core.notapplicable');
    }

    let size = bytes;
    let unit = 0;
    // 1536 becomes 1.5 in the second unit. The last unit takes whatever is left, however large.
    while (size >= 1024 && unit < SIZE_UNITS.length - 1) {
        size /= 1024;
        unit++;
    }

    return Translate.instant('core.humanreadablesize', {
        size: formatFloat(unit ? roundToDecimals(size, precision < 0 ? 2 : precision) : size),
        unit: Translate.instant(SIZE_UNITS[unit]),
    });
}

export function parseJSON<T>(json: string, defaultValue?: T, logErrorFn?: (error: unknown) => unknown): T {
    try {
        return JSON.parse(json);
    } catch (error) {
        logErrorFn?.(error);

        // Null counts as a default; only undefined leads to the error.
        if (defaultValue !== undefined) {
            return defaultValue;
        }

        throw new CoreError('JSON cannot be parsed and not default value has been provided');
    }
}

export function hasUnicode(text: string): boolean {
    // `search` ignores the position that a global pattern remembers, whereas `test` would start
    // the next call from it.
    return text.search(LONG_UNICODE) >= 0;
}

export function hasUnicodeData(data: object): boolean {
    return Object.values(data).some(value =>
        typeof value === 'string' ? hasUnicode(value) : !!value && typeof value === 'object' && hasUnicodeData(value),
    );
}

export function stripUnicode(text: string): string {
    return text.replace(LONG_UNICODE, '');
}
