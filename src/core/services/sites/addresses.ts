import { CoreUrlUtils } from '@core/services/utils/url';
import { CoreText } from '@core/singletons/text';

/** Whether two URLs are the same but for their protocol, "www." and final slash. */
export function isSameAddress(urlA: string, urlB: string): boolean {
    return normalize(urlA) === normalize(urlB);
}

function normalize(url: string): string {
    return CoreText.removeEndingSlash(CoreUrlUtils.removeProtocolAndWWW(url));
}
