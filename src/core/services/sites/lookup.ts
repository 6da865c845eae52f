import type { CoreSite } from '@core/classes/site/site';
import { CoreUrlUtils } from '@core/services/utils/url';
import type { SiteAccounts } from './accounts';
import { isSameAddress } from './addresses';
import type { StoredRootUrl } from './types';

/** The ids of the accounts that a URL belongs to. */
export async function findAccountsOfUrl(
    accounts: SiteAccounts,
    currentSite: CoreSite | undefined,
    url: string,
    prioritize?: boolean,
    username?: string,
): Promise<string[]> {
    const isOwn = (site: CoreSite): boolean =>
        site.containsUrl(url) && (!username || site.getInfo()?.username === username);

    if (prioritize && currentSite && isOwn(currentSite)) {
        return [currentSite.getId()];
    }

    if (!/^https?:\/\//i.test(url)) {
        return !CoreUrlUtils.isAbsoluteURL(url) && currentSite ? [currentSite.getId()] : [];
    }

    try {
        const rows = await accounts.getRows();
        const sites = await Promise.all(rows.map(row => accounts.getSiteOfRow(row)));

        return sites.filter(isOwn).map(site => site.getId());
    } catch {
        return [];
    }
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

    return isSameAddress(site.getURL(), url) ? { siteIds, site } : { siteIds };
}
