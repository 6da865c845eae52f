import { CoreTextUtils } from '@core/services/utils/text';

/** How much the device's clock may differ from the site's, in seconds. */
const CLOCK_TOLERANCE = 600;

interface Text {
    html: string;

    /** When it was written, in seconds. */
    time: number;
}

/**
 * Whether the site has a text that was sent to it, for `isOnSite` of an outbox. The site may have added markup and other
 * breaks. Who has written the same before has done so some time ago.
 */
export function isSameText(onSite: Text, sent: Text): boolean {
    return onSite.time >= sent.time - CLOCK_TOLERANCE && getWords(onSite.html) === getWords(sent.html);
}

/** Whether two versions of a text say the same and have the same pictures and links, whatever the markup around them. */
export function isSameContent(a: string, b: string): boolean {
    return getWords(a) === getWords(b) && getSources(a) === getSources(b);
}

/** File names: their addresses differ from one reading to the next. */
function getSources(html: string): string {
    return [...html.matchAll(/\s(?:src|href)="([^"?#]*)/g)].map(([, url]) => url.split('/').at(-1)).join();
}

function getWords(html: string): string {
    return CoreTextUtils.cleanTags(html, { singleLine: true }).replace(/\s+/g, '');
}
