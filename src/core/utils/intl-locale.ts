/** Codes that mean something else, or nothing, to `Intl`. */
const LOCALES: Record<string, string> = { 'de-du': 'de', pt: 'pt-PT', 'sr-cr': 'sr-Cyrl', 'sr-lt': 'sr-Latn' };

/** The name by which `Intl` knows a language of the app. */
export function getIntlLocale(language: string): string {
    return LOCALES[language] ?? language;
}

/** Finds the language that has another name on devices: "no" for "nb-NO", "sr-cr" for "sr-RS", "zh-tw" for "zh-HK". */
export function findSameLanguage(deviceLanguage: string, languages: string[]): string | undefined {
    const wanted = getLanguageAndScript(deviceLanguage);

    return wanted && languages.find(language => getLanguageAndScript(language) === wanted);
}

function getLanguageAndScript(name: string): string | undefined {
    try {
        const { language, script } = new Intl.Locale(getIntlLocale(name)).maximize();

        return `${language.replace(/^n[bn]$/, 'no')}-${script}`;
    } catch {
        // No name that a language can have.
        return undefined;
    }
}
