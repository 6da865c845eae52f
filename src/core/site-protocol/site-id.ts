import { Md5 } from 'ts-md5';

/** The id of a user's account on a site, which the app stores it under and the site names in its notifications. */
export function createSiteId(siteUrl: string, username: string): string {
    return Md5.hashStr(siteUrl + username);
}
