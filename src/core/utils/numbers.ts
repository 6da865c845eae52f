import { Translate } from '@core/singletons/translate';

/** Of Arabic, Persian and Hindi keyboards. Each row begins with its zero. */
const DIGITS = ['٠١٢٣٤٥٦٧٨٩', '۰۱۲۳۴۵۶۷۸۹', '०१२३४५६७८९'];

/** Writes a number for people, in the way of the texts around it. */
export function formatFloat(value: unknown): string {
    if (value === undefined || value === null || typeof value === 'boolean') {
        return '';
    }

    return String(value).replace('.', Translate.instant('core.decsep'));
}

/**
 * Reads a number that somebody typed. A keyboard may offer only the comma or only the point, whatever the language of the
 * app: either is taken as long as it can't mean anything else.
 *
 * @param strict Whether to give `false`, and not `NaN`, for what is no number.
 */
export function unformatFloat(localeFloat: unknown, strict?: boolean): false | '' | number {
    if (localeFloat === undefined) {
        return false;
    }

    const text = String(localeFloat ?? '').trim();
    if (!text) {
        return '';
    }

    const value = typeof localeFloat === 'number' ? localeFloat : readNumber(text);

    return strict && !isFinite(value) ? false : value;
}

function readNumber(text: string): number {
    const plainText = text
        .replace(/[٠-٩۰-۹०-९]/g, digit => String(DIGITS.map(row => row.indexOf(digit)).find(index => index >= 0)))
        .replace(/[\s'’٬]/g, '')
        .replace('٫', '.')
        .replace('−', '-');
    const [, sign, digits] = /^([+-]?)([\d.,]*\d[.,]?)$/.exec(plainText) ?? [];
    if (!digits) {
        return NaN;
    }

    const separators = digits.match(/[.,]/g) ?? [];
    const last = separators.at(-1);
    const own = Translate.instant('core.decsep');
    const isGrouped = /^[1-9]\d{0,2}([.,]\d{3})+$/.test(digits) && new Set(separators).size === 1;
    // "1,234" is a thousand to some, and little more than one to others.
    if (isGrouped && last !== own) {
        return separators.length > 1 ? Number(sign + digits.replace(/[.,]/g, '')) : NaN;
    }

    const [whole, ...fractions] = digits.split(last ?? '.');
    // Other separators can only part thousands.
    const isWhole = !/[.,]/.test(whole) || /^\d{1,3}([.,]\d{3})+$/.test(whole);

    return fractions.length < 2 && isWhole ? Number(`${sign}${whole.replace(/[.,]/g, '')}.${fractions[0] || 0}`) : NaN;
}
