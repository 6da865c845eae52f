import { CoreTextUtils } from '@core/services/utils/text';

/** How much the site's time on the device may be wrong, in seconds. */
const CLOCK_TOLERANCE = 600;

interface Text {
    html: string;

    /** When it was written, in seconds of the site. */
    time: number;
}

/**
 * Finds a text that was sent to the site, for `isOnSite` of an outbox. The site may have added markup and other breaks. What
 * it had confirmed before is another one with the same words.
 */
export function findSent(onSite: (Text & { id: number })[], sent: Text, lastId: number): number | undefined {
    return onSite
        .filter(
            ({ id, html, time }) => id > lastId && time >= sent.time - CLOCK_TOLERANCE && hasSameWords(html, sent.html),
        )
        .map(({ id }) => id)
        .sort((a, b) => a - b)[0];
}

/** Whatever markup and breaks the site has added. */
export function hasSameWords(a: string, b: string): boolean {
    return getWords(a) === getWords(b);
}

/** Whether two versions of a text say the same and have the same pictures and links, whatever the markup around them. */
export function isSameContent(a: string, b: string): boolean {
    return hasSameWords(a, b) && getSources(a) === getSources(b);
}

/** File names: their addresses differ from one reading to the next. */
function getSources(html: string): string {
    return [...html.matchAll(/\s(?:src|href)="([^"?#]*)/g)].map(([, url]) => url.split('/').at(-1)).join();
}

function getWords(html: string): string {
    return CoreTextUtils.cleanTags(html, { singleLine: true }).replace(/\s+/g, '');
}
