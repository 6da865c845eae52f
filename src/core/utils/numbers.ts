import { Translate } from '@core/singletons/translate';

export function formatFloat(value: unknown): string {
    if (value === undefined || value === null || typeof value === 'boolean') {
        return '';
    }

    return String(value).replace('.', Translate.instant('core.decsep'));
}

export function unformatFloat(localeFloat: unknown, strict?: boolean): false | '' | number {
    if (localeFloat === undefined) {
        return false;
    }

    const text = String(localeFloat ?? '').trim();

    if (!text) {
        return '';
    }

    const plainText = text.replaceAll(' ', '').replace(Translate.instant('core.decsep'), '.');

    // Number() alone would also read "0x10" and "Infinity".
    const value = /^[\d.e+-]+$/i.test(plainText) ? Number(plainText) : NaN;

    return strict && !isFinite(value) ? false : value;
}
