import { stopEndlessStyles } from './clean-html/endless-styles';

const ATTRIBUTES = ['src', 'href', 'xlink:href', 'poster', 'data'];

/** A quick look, since few texts have any. */
const RELATIVE_ADDRESS = /[\s"':](?:src|href|poster|data)\s*=\s*["']?(?!["'#]|[a-z][a-z\d+.-]*:)/i;

const SCHEME_OR_ANCHOR = /^(?:#|[a-z][a-z\d+.-]*:)/i;

/**
 * Completes the addresses in a site's text that count from the site. In the app they would count from the app. Pages of sites
 * lie in folders, but what they show doesn't: "../" leads to the site itself.
 */
export function completeAddresses(html: string, siteUrl?: string): string {
    if (!siteUrl || !RELATIVE_ADDRESS.test(html)) {
        return html;
    }

    const base = siteUrl.replace(/\/?$/, '/');
    // What a template holds neither runs nor loads.
    const template = document.createElement('template');
    template.innerHTML = stopEndlessStyles(html);

    // Icons are the app's own, which puts them into questions.
    for (const element of template.content.querySelectorAll('[src]:not(ion-icon), [*|href], [poster], object[data]')) {
        for (const name of ATTRIBUTES) {
            const address = element.getAttribute(name)?.trim();
            const path = address?.replace(/^(?:\.\.?\/)+/, '');
            if (address && !SCHEME_OR_ANCHOR.test(address) && URL.canParse(path!, base)) {
                element.setAttribute(name, new URL(path!, base).href);
            }
        }
    }

    return template.innerHTML;
}
