import { getPathInSite, parseSiteAddress, parseWebAddress } from '@core/utils/web-address';

/** Whether two URLs are the same but for their protocol, "www.", final slash, and capital letters of the host. */
export function isSameAddress(urlA: string, urlB: string): boolean {
    const [a, b] = [urlA, urlB].map(parseSiteAddress);

    return !!a && !!b && getPathInSite(a, b.href) === '' && a.search + a.hash === b.search + b.hash;
}

/** Whether an absolute URL leads to a site's folder or below it, by the same rule. */
export function isBelowAddress(url: string, siteUrl: string): boolean {
    return getPathInSite(parseWebAddress(url), siteUrl) !== undefined;
}
