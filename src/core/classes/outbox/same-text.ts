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

function getWords(html: string): string {
    return CoreTextUtils.cleanTags(html, { singleLine: true }).replace(/\s+/g, '');
}
