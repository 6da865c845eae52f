/*
 * Turns stored account rows into the summaries that lists show, and puts such summaries in order.
 * Sorting relies on the address without protocol that summarize has already put in lower case.
 */
import type { SiteInfo } from '@core/classes/site/types';
import type { SiteListRow } from '@core/services/database/sites';
import { CoreTextUtils } from '@core/services/utils/text';
import { parse } from './rows';
import type { SiteSummary } from './types';

/** Throws when the row's JSON can't be read. */
export function summarize(row: SiteListRow): SiteSummary {
    // When this yields nothing, the summary is still made: names stay undefined and the site home
    // id becomes 1.
    const info = parse<SiteInfo>(row.info);

    return {
        id: row.id,
        siteUrl: row.siteUrl,
        siteUrlWithoutProtocol: row.siteUrl.replace(/^https?:\/\//i, '').toLowerCase(),
        fullname: info?.fullname,
        firstname: info?.firstname,
        lastname: info?.lastname,
        siteName: info?.sitename,
        userpictureurl: info?.userpictureurl,
        siteHomeId: info?.siteid || 1,
        loggedOut: row.loggedOut === 1,
    };
}

/** By site name, then address, then the user's name. */
export function sortSummaries(summaries: SiteSummary[]): SiteSummary[] {
    // Keys are worked out once for each summary, not again at each comparison.
    const keys = new Map(
        summaries.map(site => [
            site,
            [
                normalize(CoreTextUtils.cleanTags(site.siteName ?? '')),
                site.siteUrlWithoutProtocol,
                normalize(site.fullname ?? ''),
            ],
        ]),
    );
    // The first key that differs decides: with equal site names, the address does.
    const compare = (a: string[] = [], b: string[] = []): number =>
        a.reduce((order, key, index) => order || key.localeCompare(b[index]), 0);

    // Sorts the given array itself and returns it.
    return summaries.sort((a, b) => compare(keys.get(a), keys.get(b)));
}

function normalize(text: string): string {
    return text.toLowerCase().trim();
}
