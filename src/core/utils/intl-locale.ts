/** Codes that mean something else, or nothing, to `Intl`. */
const LOCALES: Record<string, string> = { 'de-du': 'de', pt: 'pt-PT', 'sr-cr': 'sr-Cyrl', 'sr-lt': 'sr-Latn' };

/** The name by which `Intl` knows a language of the app. */
export function getIntlLocale(language: string): string {
    return LOCALES[language] ?? language;
}
