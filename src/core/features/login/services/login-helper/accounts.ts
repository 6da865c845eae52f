import { CoreSites } from '@core/services/sites';
import type { SiteSummary } from '@core/services/sites/types';
import { ignoreErrors } from '@core/utils/promises';
import type { CoreSiteCounters, GroupedAccounts, ListedAccount } from './types';

export async function getAccountsList(
    counters: CoreSiteCounters | null,
    currentSiteId?: string,
): Promise<GroupedAccounts> {
    const summaries = await ignoreErrors(CoreSites.getSortedSites(), []);
    const currentSite = summaries.find(({ id }) => id === currentSiteId);
    const accounts = await Promise.all(
        summaries
            .filter(account => account !== currentSite)
            .map(async (account): Promise<ListedAccount> => {
                const badge = await ignoreErrors(counters?.getSiteCounter(account.id));

                return { ...account, badge: badge || 0 };
            }),
    );

    const sites = new Map<string, ListedAccount[]>();
    accounts.forEach(account => {
        const { siteUrlWithoutProtocol: address } = account;
        sites.set(address, [...(sites.get(address) ?? []), account]);
    });

    const currentAddress = currentSite?.siteUrlWithoutProtocol;
    const sameSite = (currentAddress !== undefined && sites.get(currentAddress)) || [];

    return {
        ...(currentSite && { currentSite }),
        sameSite,
        otherSites: [...sites.values()].filter(site => site !== sameSite),
        count: summaries.length,
    };
}

export async function deleteAccountFromList(list: GroupedAccounts, account: SiteSummary): Promise<void> {
    await CoreSites.deleteSite(account.id);

    const site = [list.sameSite, ...list.otherSites].find(
        ([first]) => first?.siteUrlWithoutProtocol === account.siteUrlWithoutProtocol,
    );
    const index = site?.findIndex(({ id }) => id === account.id) ?? -1;

    if (!site || index < 0) {
        return;
    }

    site.splice(index, 1);
    list.count--;
    list.otherSites = list.otherSites.filter(site => site.length);
}
