import { Md5 } from 'ts-md5';

/**
 * The id of a user's account on a site, which the app stores it under and the site names in its notifications.
 *
 * @param siteUrl With or without a final slash.
 */
export function createSiteId(siteUrl: string, username: string): string {
    return Md5.hashStr(siteUrl.replace(/\/$/, '') + username);
}
