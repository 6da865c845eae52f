// Whether an address is trusted is decided here, on what `new URL()` makes of it. Its text misleads: browsers read "\" as "/",
// drop tabs, decode the host and resolve "..".

/** Separators that browsers leave encoded. Some servers decode them before they resolve "..". */
const ENCODED_STEP_UP = /(\/|%2f|%5c)(\.|%2e){2}(\/|%2f|%5c|$)/i;

/** The address as a browser reads it. Nothing unless it is an http or https address without credentials. */
export function parseWebAddress(address: string, base?: string): URL | undefined {
    const url = URL.canParse(address, base) ? new URL(address, base) : undefined;

    return url && /^https?:$/.test(url.protocol) && !url.username && !url.password ? url : undefined;
}

/** Like `parseWebAddress`, for the address of a site, which people may write without "https://". */
export function parseSiteAddress(text: string): URL | undefined {
    const address = text.trim();

    return parseWebAddress(/^https?:\/\//i.test(address) ? address : `https://${address}`);
}

/** The parsed address of a site in the form that paths are appended to: without query, anchor and final slash. */
export function toSiteUrl(text: string): string | undefined {
    const url = parseSiteAddress(text);

    return url && url.origin + url.pathname.replace(/\/$/, '');
}

/**
 * The path of an address below a site's folder, without the first slash; nothing if it lies elsewhere. The protocol and a
 * leading "www." may differ: compare the origins as well before sending a secret.
 */
export function getPathInSite(url: URL | undefined, siteUrl: string): string | undefined {
    const site = parseSiteAddress(siteUrl);
    if (!url || !site || getHost(url) !== getHost(site) || ENCODED_STEP_UP.test(url.pathname)) {
        return undefined;
    }

    const folder = site.pathname.replace(/\/?$/, '/');

    return `${url.pathname}/`.startsWith(folder) ? url.pathname.slice(folder.length) : undefined;
}

function getHost({ host }: URL): string {
    return host.replace(/^www\./, '');
}
