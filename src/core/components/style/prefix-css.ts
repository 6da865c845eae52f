/** Comments, and the texts and addresses in which slashes begin none. */
const COMMENTS_AND_TEXTS =
    /\/\*.*?\*\/|(?<!:)\/\/[^\n\r]*|("(?:\\.|[^"\\\n])*"|'(?:\\.|[^'\\\n])*'|url\((?!\s*["'])(?:\\.|[^)\\])*\))/gis;

/** Puts a selector before each rule, and before each selector of a list. It knows nothing of rules inside other rules. */
export function prefixCSS(css?: string, prefix?: string): string {
    if (!css || !prefix) {
        return css ?? '';
    }

    return css
        .replace(COMMENTS_AND_TEXTS, (_, text = '') => text)
        .replace(/(.*?)({.*?}|,)/gs, (_, selector: string, end: string) => `${prefix} ${selector} ${end}`);
}
