import { stopEndlessStyles } from './clean-html/endless-styles';

/**
 * What a text may hold. `text` is anything that people wrote. `notice` is a text in a place where the app itself speaks, such
 * as a heading or an alert: it can embed no page, film or sound, which would seem to be the app's own. `question` is the site's
 * own rendering of a quiz question, with the form of the learner's answer; nothing else may use it.
 */
export type SiteHtmlKind = 'text' | 'notice' | 'question';

/** Tags that only set words. The purifier leaves them as they are, which takes it much longer. */
const HARMLESS_TAGS =
    /<\/?(?:b|br|code|div|em|h[1-6]|i|li|ol|p|s|small|span|strong|sub|sup|u|ul)(?:\s+(?:class|dir|lang|style)="(?:[\w\s#%,.:;-]|\brgba?\([\d\s%,.]*\))*")*\s*\/?>/gi;

/**
 * Turns HTML into elements that can neither run anything nor leave the page: the only way for a text that the app didn't
 * write itself. It is the last step before a text is shown, so never store the result, and clean again what was changed as
 * text afterwards. Show the elements inside of `core-format-text` or `.core-site-text`, whose box keeps them in their place.
 */
export async function cleanHtml(html: string, kind: SiteHtmlKind = 'text'): Promise<DocumentFragment> {
    // What holds nothing else, as most names and lines do, needs no cleaning.
    if (!html.replace(HARMLESS_TAGS, '').includes('<')) {
        return parse(html);
    }

    try {
        const { purify } = await import('./clean-html/purifier');

        return purify(stopEndlessStyles(html), kind);
    } catch {
        // On the first visit the connection can end before the library has arrived. Then the words must do.
        return parse(html.replace(/<[^>]*>/g, ' '));
    }
}

/** Of a document that is never shown: no script in it runs and nothing is fetched. */
const { body } = document.implementation.createHTMLDocument();

function parse(html: string): DocumentFragment {
    const content = new DocumentFragment();
    if (!/[<&]/.test(html)) {
        content.append(html);

        return content;
    }

    body.innerHTML = html;
    content.append(...body.childNodes);

    return content;
}
