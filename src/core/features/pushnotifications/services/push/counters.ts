/*
 * Keeps the unread counts in one table with two kinds of rows: one for a feature of a site, and
 * one that holds the site's total. A change travels upwards: the feature's row is saved, the
 * site's total is added up from the stored rows, and the sum of the site totals goes to the icon.
 * Each level reads what the one below has written, so the awaits must stay in this order.
 */
import type { CoreDatabaseTable } from '@core/classes/database/database-table';
import { IconBadge } from '@core/native/badge';
import { CorePlatform } from '@core/services/platform';
import { CoreSites } from '@core/services/sites';
import type { PushBadgeRow } from '../database/pushnotifications';
import { CorePushNotificationsDelegate } from '../push-delegate';

/** Stands for all features of a site. */
const SITE_TOTAL = 'site';

/** Counts what is unread, for the app's icon and the list of accounts. */
export class PushCounters {
    constructor(
        private readonly table: Pick<CoreDatabaseTable<PushBadgeRow>, 'getOneByPrimaryKey' | 'insert' | 'delete'>,
    ) {}

    async updateAddon(addon: string, value: number, siteId = CoreSites.getCurrentSiteId()): Promise<number> {
        // Site totals add up registered names only, so a count under another name would be stored
        // without showing anywhere.
        if (!CorePushNotificationsDelegate.isCounterHandlerRegistered(addon)) {
            return 0;
        }

        await this.save(value, siteId, addon);
        await this.updateSite(siteId);

        return value;
    }

    async updateSite(siteId: string): Promise<number> {
        const names = Object.values(CorePushNotificationsDelegate.getCounterHandlers());
        const total = await sum(names.map(name => this.get(siteId, name)));

        await this.save(total, siteId);
        await this.updateApp();

        return total;
    }

    async updateApp(): Promise<number> {
        const siteIds = await CoreSites.getSitesIds();
        const total = await sum(siteIds.map(siteId => this.get(siteId)));

        if (CorePlatform.isMobile()) {
            await IconBadge.set(total);
        }

        return total;
    }

    async get(siteid: string, addon = SITE_TOTAL): Promise<number> {
        try {
            // A site or feature without a readable row counts as 0 and doesn't spoil the sum.
            return (await this.table.getOneByPrimaryKey({ siteid, addon })).number || 0;
        } catch {
            return 0;
        }
    }

    async save(number: number, siteid = CoreSites.getCurrentSiteId(), addon = SITE_TOTAL): Promise<number> {
        await this.table.insert({ siteid, addon, number });

        return number;
    }

    async clean(siteid: string): Promise<void> {
        try {
            // Without `addon` this covers the rows of the features as well as the site's total.
            await this.table.delete({ siteid });
        } finally {
            // Runs also when the deletion fails, and isn't waited for: the icon may change after
            // this method has settled.
            void this.updateApp();
        }
    }
}

async function sum(numbers: Promise<number>[]): Promise<number> {
    return (await Promise.all(numbers)).reduce((total, number) => total + number, 0);
}
