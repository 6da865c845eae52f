/*
 * Builds the list of accounts on the device, grouped by the address of their site, and keeps such
 * a list right when an account is deleted. The groups are made of the objects that the list's
 * caller receives, so details that are found late still reach the screen. Deleting changes the
 * given list itself, after the account is gone from storage.
 */
import { CoreSites } from '@core/services/sites';
import type { SiteSummary } from '@core/services/sites/types';
import { CoreFeatures } from '@core/utils/feature';
import { ignoreErrors } from '@core/utils/promises';
import { CoreSiteCounters, type GroupedAccounts, type ListedAccount } from './types';

export async function getAccountsList(currentSiteId?: string): Promise<GroupedAccounts> {
    const summaries = await ignoreErrors(CoreSites.getSortedSites(), []);
    const counters = await CoreFeatures.find(CoreSiteCounters);
    const currentSite = summaries.find(({ id }) => id === currentSiteId);
    const accounts = await Promise.all(
        summaries
            .filter(account => account !== currentSite)
            .map(async (account): Promise<ListedAccount> => {
                const badge = await ignoreErrors(counters?.getSiteCounter(account.id));
                const listed: ListedAccount = { ...account, badge: badge || 0 };
                // Not awaited, so that the list appears at once. The result is written later into
                // this same object, so the groups must hold it and not a copy.
                void ignoreErrors(findUnsent(listed));

                return listed;
            }),
    );

    const sites = new Map<string, ListedAccount[]>();
    accounts.forEach(account => {
        const { siteUrlWithoutProtocol: address } = account;
        sites.set(address, [...(sites.get(address) ?? []), account]);
    });

    const currentAddress = currentSite?.siteUrlWithoutProtocol;
    // This is the map's own array, which lets the comparison below keep the group out of the other
    // sites. For A and B on one site and C on another, with A current, the result is [B], [[C]]
    // and a count of 3.
    const sameSite = (currentAddress !== undefined && sites.get(currentAddress)) || [];

    return {
        ...(currentSite && { currentSite }),
        sameSite,
        otherSites: [...sites.values()].filter(site => site !== sameSite),
        count: summaries.length,
    };
}

/** With some accounts it takes a moment to look into the databases of all. */
async function findUnsent(account: ListedAccount): Promise<void> {
    const { CoreOutboxJob } = await import('@core/services/outbox-job');

    account.isUnsent = await CoreOutboxJob.hasWork(account.id);
}

export async function deleteAccountFromList(list: GroupedAccounts, account: SiteSummary): Promise<void> {
    await CoreSites.deleteSite(account.id);

    // The lists themselves don't change: a list on the screen still asks the one before what was in it.
    const remove = (accounts: ListedAccount[]): ListedAccount[] => accounts.filter(({ id }) => id !== account.id);
    const { sameSite, otherSites } = list;

    // Counted before the lists are replaced. An account that is in neither of them, such as the
    // current one, leaves the count as it is.
    list.count -= [sameSite, ...otherSites].flat().filter(({ id }) => id === account.id).length;
    list.sameSite = remove(sameSite);
    list.otherSites = otherSites.map(remove).filter(site => site.length);
}
