/*
 * Builds the list of countries from the translation table, where each country is a key made of a
 * fixed prefix and its code. The keys come from the default language, or from the fallback
 * language when the default has none, and the names are then translated one by one.
 */
import { CoreError } from '@core/classes/errors/error';
import { CoreLang } from '@core/services/lang';
import { Translate } from '@core/singletons/translate';

const KEY_PREFIX = 'assets.countries.';

export interface Country {
    code: string;
    name: string;
}

export async function getCountryKeysListForLanguage(lang: string): Promise<string[]> {
    const keys = Object.keys(await CoreLang.getTranslationTable(lang)).filter(key => key.startsWith(KEY_PREFIX));

    if (!keys.length) {
        throw new CoreError('Countries not found.');
    }

    return keys;
}

export async function getCountryKeysList(): Promise<string[]> {
    const defaultLang = CoreLang.getDefaultLanguage();
    const fallbackLang = CoreLang.getFallbackLanguage();

    try {
        return await getCountryKeysListForLanguage(defaultLang);
    } catch {
        // Asking again for the same language would find nothing either.
        if (fallbackLang === defaultLang) {
            throw new CoreError('Countries not found.');
        }

        return getCountryKeysListForLanguage(fallbackLang);
    }
}

export async function getCountryList(): Promise<Record<string, string>> {
    const keys = await getCountryKeysList();

    // Cuts the 17 characters of the prefix, so "assets.countries.ES" is listed under "ES".
    return Object.fromEntries(keys.map(key => [key.slice(KEY_PREFIX.length), Translate.instant(key)]));
}

export async function getCountryListSorted(): Promise<Country[]> {
    return Object.entries(await getCountryList())
        .map(([code, name]) => ({ code, name }))
        .sort((a, b) => a.name.localeCompare(b.name));
}

/** Gives the code itself when it has no name. */
export function getCountryName(code: string): string {
    const key = KEY_PREFIX + code;
    // A key without a translation comes back unchanged, which the comparison below relies on.
    const name = Translate.instant(key);

    return name === key ? code : name;
}
