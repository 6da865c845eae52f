import { CoreSites } from '@core/services/sites';
import type { OfflineRatingRow } from './database/rating';
import type { RatedItemEntry, RatingInfo } from './types';

type GetCacheKey = (rating: OfflineRatingRow, siteId: string) => Promise<string>;

const cacheKeyGetters = new Map<string, GetCacheKey>();

/**
 * Registers the cached response that an activity shows a rated item with. Sites send ratings as a part of it.
 *
 * @param component The owner of the ratings, such as "mod_forum".
 */
export function registerRatedResponse(component: string, getCacheKey: GetCacheKey): void {
    cacheKeyGetters.set(component, getCacheKey);
}

/** Invalidates the cached response with a rated item. Until the site is read again, it shows the given changes. */
export async function updateRatedResponse(
    row: OfflineRatingRow,
    siteId: string,
    changes: Partial<RatedItemEntry> = {},
): Promise<void> {
    const [site, key] = await Promise.all([
        CoreSites.getSite(siteId),
        cacheKeyGetters.get(row.component)?.(row, siteId),
    ]);
    if (!key) {
        return;
    }

    await site.editWsCacheForKey<{ ratinginfo?: RatingInfo }>(key, ({ ratinginfo }) => {
        const item = ratinginfo?.ratings?.find(({ itemid }) => itemid === row.itemid);
        Object.assign(item ?? {}, changes);
    });
    await site.invalidateWsCacheForKey(key);
}
