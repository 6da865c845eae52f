import { CoreLang } from '@core/services/lang';
import { hasSameWords, isSameContent } from './same-text';

/** Letters around a change that tell where it belongs. */
const CONTEXT = 40;

/**
 * Puts a text that was changed where only the user's language was shown into the site's, which keeps its other languages.
 *
 * @param all The site's text in all languages.
 * @param one The same in the user's language.
 * @returns Nothing when it isn't clear where the change belongs.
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

    // What was replaced, with as much around it as stands together in all languages.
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
        // Another language may have the same words.
        if (hasSameWords(await CoreLang.filterMultilang(text), own)) {
            return text;
        }
    }

    return undefined;
}
