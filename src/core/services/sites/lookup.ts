/*
 * Matches a URL to the stored accounts, optionally of one username. The search for a site's root
 * address builds on the same matching and adds the site object. Failed reads of the account lists
 * count as empty lists.
 */
import type { CoreSite } from '@core/classes/site/site';
import { CoreUrlUtils } from '@core/services/utils/url';
import { ignoreErrors } from '@core/utils/promises';
import type { SiteAccounts } from './accounts';
import { isBelowAddress, isSameAddress } from './addresses';
import type { StoredRootUrl } from './types';

/** The ids of the accounts that a URL belongs to. */
export async function findAccountsOfUrl(
    accounts: SiteAccounts,
    currentSite: CoreSite | undefined,
    url: string,
    prioritize?: boolean,
    username?: string,
): Promise<string[]> {
    const rows = await ignoreErrors(accounts.getRows(), []);
    // A site can lie in a folder of another one, which its pages don't belong to.
    const rowsAround = rows.filter(({ siteUrl }) => isBelowAddress(url, siteUrl));
    // With sites at /a and /a/b, the page /a/b/x belongs to the second only: /a doesn't lie below
    // /a/b.
    const isOwn = (site: CoreSite): boolean =>
        site.containsUrl(url) &&
        rowsAround.every(({ siteUrl }) => isBelowAddress(site.getURL(), siteUrl)) &&
        (!username || site.getInfo()?.username === username);

    if (prioritize && currentSite && isOwn(currentSite)) {
        return [currentSite.getId()];
    }

    // A relative URL belongs to the current account, one with another scheme to nobody.
    if (!/^https?:\/\//i.test(url)) {
        return !CoreUrlUtils.isAbsoluteURL(url) && currentSite ? [currentSite.getId()] : [];
    }

    const sites = await ignoreErrors(accounts.getSites(), []);

    return sites.filter(isOwn).map(site => site.getId());
}

export async function findRootUrl(
    accounts: SiteAccounts,
    currentSite: CoreSite | undefined,
    url: string,
    username?: string,
): Promise<StoredRootUrl> {
    const siteIds = await findAccountsOfUrl(accounts, currentSite, url, true, username);

    if (!siteIds.length) {
        return { siteIds };
    }

    const site = await accounts.getSite(siteIds[0]);

    // The site of the first id is included only when the URL is its address, not a page below it.
    return isSameAddress(site.getURL(), url) ? { siteIds, site } : { siteIds };
}
