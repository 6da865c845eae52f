import { Injectable } from '@angular/core';
import { CoreSites } from '@core/services/sites';
import { makeSingleton } from '@core/singletons/singletons';

/** Something that the user has opened on the site. */
export interface RecentlyAccessedItem {
    id: number;
    courseid: number;
    cmid: number;
    modname: string;
    name: string;
    coursename: string;

    /** Seconds. */
    timeaccess: number;

    /** HTML text: "&" is written "&amp;". */
    viewurl: string;
}

const CACHE_KEY = 'AddonBlockRecentlyAccessedItems:items';
const LIMIT = 10;

/** Reads what the user has opened last, on any device. */
@Injectable({ providedIn: 'root' })
export class AddonBlockRecentlyAccessedItemsProvider {
    async getRecentItems(): Promise<RecentlyAccessedItem[]> {
        return CoreSites.getRequiredCurrentSite().read(
            'block_recentlyaccesseditems_get_recent_items',
            { limit: LIMIT },
            { cacheKey: CACHE_KEY },
        );
    }

    async invalidateRecentItems(): Promise<void> {
        await CoreSites.getRequiredCurrentSite().invalidateWsCacheForKey(CACHE_KEY);
    }
}

export const AddonBlockRecentlyAccessedItems = makeSingleton(AddonBlockRecentlyAccessedItemsProvider);
