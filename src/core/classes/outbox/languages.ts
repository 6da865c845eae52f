import { CoreLang } from '@core/services/lang';
import { hasSameWords, isSameContent } from './same-text';

/** How many characters on each side of an edit are used to locate it. */
const CONTEXT = 40;

/**
 * Applies an edit to a multilingual text of which the user saw only one language. The other languages are kept.
 *
 * @param all The site's text in all languages.
 * @param one The site's text in the user's language.
 * @param own The user's edited version of `one`.
 * @returns The edited text in all languages, or undefined if the edit can't be located.
 */
export async function putIntoLanguages(all: string, one: string, own: string): Promise<string | undefined> {
    if (one === all || isSameContent(own, all)) {
        return own;
    }
    if (isSameContent(own, one)) {
        return all;
    }

    const shortest = Math.min(one.length, own.length);
    let start = 0;
    let end = 0;
    while (start < shortest && one[start] === own[start]) {
        start++;
    }
    while (end < shortest - start && one.at(-1 - end) === own.at(-1 - end)) {
        end++;
    }

    // Widen the replaced range by as much context as also appears, unbroken, in the multilingual text.
    let [from, to] = [start, one.length - end];
    while (from > Math.max(0, start - CONTEXT) && all.includes(one.slice(from - 1, to))) {
        from--;
    }
    while (to < Math.min(one.length, one.length - end + CONTEXT) && all.includes(one.slice(from, to + 1))) {
        to++;
    }

    const old = one.slice(from, to);
    const change = own.slice(from, own.length - (one.length - to));
    for (let at = old ? all.indexOf(old) : -1; at >= 0; at = all.indexOf(old, at + 1)) {
        const text = all.slice(0, at) + change + all.slice(at + old.length);
        // The match may be in another language, so check that the user would see the edited text.
        if (hasSameWords(await CoreLang.filterMultilang(text), own)) {
            return text;
        }
    }

    return undefined;
}
