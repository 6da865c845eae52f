/**
 * What a text may hold. `text` is anything that people wrote. `question` is the site's own rendering of a quiz question,
 * with the form of the learner's answer; nothing else may use it.
 */
export type SiteHtmlKind = 'text' | 'question';

/**
 * Turns HTML into elements that can neither run anything nor leave the page: the only way for a text that the app didn't
 * write itself. It is the last step before a text is shown, so never store the result, and clean again what was changed as
 * text afterwards. Show the elements inside of `core-format-text` or `.core-site-text`, whose box keeps them in their place.
 */
export async function cleanHtml(html: string, kind: SiteHtmlKind = 'text'): Promise<DocumentFragment> {
    // Without a tag there are only words.
    if (!html.includes('<')) {
        return parse(html);
    }

    try {
        const { purify } = await import('./clean-html/purifier');

        return purify(html, kind);
    } catch {
        // On the first visit the connection can end before the library has arrived. Then the words must do.
        return parse(html.replace(/<[^>]*>/g, ' '));
    }
}

/** What a template holds is inert: no script in it runs and nothing is fetched. */
const template = document.createElement('template');

function parse(html: string): DocumentFragment {
    const content = new DocumentFragment();
    if (!/[<&]/.test(html)) {
        content.append(html);

        return content;
    }

    template.innerHTML = html;
    content.append(...template.content.childNodes);

    return content;
}
