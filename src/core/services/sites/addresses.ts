import { CoreTextUtils } from '@core/services/utils/text';
import { CoreUrlUtils } from '@core/services/utils/url';

/** Whether two URLs are the same but for their protocol, "www.", final slash, and capital letters of the host. */
export function isSameAddress(urlA: string, urlB: string): boolean {
    return normalize(urlA) === normalize(urlB);
}

/** Whether a URL begins with a site's address, by the same rule. */
export function isBelowAddress(url: string, siteUrl: string): boolean {
    return normalize(url).startsWith(normalize(siteUrl));
}

/** The slash ends the host: "school.example.evil" doesn't begin with "school.example/". */
function normalize(url: string): string {
    const address = CoreUrlUtils.removeProtocolAndWWW(url).replace(/^[^/?#]*/, host => host.toLowerCase());

    return CoreTextUtils.addEndingSlash(address);
}
