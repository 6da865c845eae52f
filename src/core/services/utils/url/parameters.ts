/*
 * Writes parameters into an address and reads them back. Both directions cut at the first "#", but
 * only reading decodes: values are added as they are.
 */
import { decodeOrKeep } from '../text/plain';

export function addParamsToUrl(
    url: string,
    params: Record<string, unknown> = {},
    anchor?: string,
    boolToNumber?: boolean,
): string {
    const [, address, fragment = ''] = /^([^#]*)(#.*)?$/s.exec(url)!;
    let separator = address.includes('?') ? '&' : '?';
    let result = address;

    for (const [name, value] of Object.entries(params)) {
        // `typeof null` is "object", so this leaves out null along with arrays and records.
        if (value === undefined || typeof value === 'object') {
            continue;
        }

        result += `${separator}${name}=${boolToNumber && typeof value === 'boolean' ? Number(value) : value}`;
        separator = '&';
    }

    return result + fragment + (anchor ? `#${anchor}` : '');
}

/**
 * A parameter can hold a whole URL with parameters of its own: everything from a second "?" on belongs to the value in
 * which it stands.
 */
export function extractUrlParams(url: string): Record<string, string> {
    const [, address, hash] = /^([^#]*)#?(.*)$/s.exec(url)!;
    // A run such as "??" counts as one start, so the sub-query begins at the next "?" after other
    // text.
    const [, ownPart, subQuery = ''] = /^([^?]*\?*[^?]*)(\?.*)?$/s.exec(address)!;
    const params: Record<string, string> = {};
    let lastName: string | undefined;

    for (const [, name, value] of ownPart.matchAll(/[?&]+([^=&]+)=?([^&]*)/g)) {
        params[name] = decodeOrKeep(value, decodeURIComponent);
        lastName = name;
    }

    if (lastName !== undefined) {
        // Added undecoded, so that the inner address keeps its own encoding.
        params[lastName] += subQuery;
    }
    if (hash) {
        params['urlHash'] = hash;
    }

    return params;
}
