/*
 * Fits the rating calls of plug-ins, which name a set of items by up to six separate arguments, to
 * the app's services, which take an object. toItemSet makes that object for reading and for sync
 * ids; synchronising passes the parts on one by one and picks the result of the wanted set.
 * Deletion discards the stored rows through the synchronisation service.
 */
import type { OfflineRatingRow } from '@core/features/rating/services/database/rating';
import { CoreRating } from '@core/features/rating/services/rating';
import { CoreRatingOffline } from '@core/features/rating/services/rating-offline';
import { CoreRatingSync, type ItemSetSyncResult, RATINGS } from '@core/features/rating/services/rating-sync';
import type { RatingItemSet } from '@core/features/rating/services/types';
import { CoreTimeUtils } from '@core/services/utils/time';
import { adapt } from './adapt';
import { discardRows } from './stored-work';

/** Things that are rated together, as plug-ins name them. */
type Address = [
    component: string,
    ratingArea: string,
    contextLevel: string,
    instanceId: number,
    itemSetId: number,
    siteId?: string,
];

/**
 * Plug-ins give no course in an address, so it is 0 here. The site, the sixth part, isn't in the
 * object and has to be passed on separately.
 */
const toItemSet = ([component, ratingArea, contextLevel, instanceId, itemSetId]: Address): RatingItemSet => ({
    component,
    ratingArea,
    contextLevel,
    instanceId,
    itemSetId,
    courseId: 0,
});

/**
 * True without asking the site.
 */
export const RATING = adapt(CoreRating, { isAddRatingWSAvailable: () => true });

export const RATING_OFFLINE = adapt(CoreRatingOffline, {
    addRating: (
        offline,
        component: string,
        ratingarea: string,
        contextlevel: string,
        instanceid: number,
        itemid: number,
        itemsetid: number,
        courseid: number,
        scaleid: number,
        rating: number,
        rateduserid: number,
        aggregation: number,
        siteId?: string,
    ) => {
        const place = { component, ratingarea, contextlevel, instanceid, itemid, itemsetid, courseid };
        // The time of writing is the moment of this call; a plug-in can't set it.
        const row: OfflineRatingRow = {
            ...place,
            scaleid,
            rating,
            rateduserid,
            aggregation,
            timecreated: CoreTimeUtils.now(),
        };

        return offline.addRating(row, siteId);
    },
    // The five conditions don't name a user, a set or a course, so each row that fits them is
    // discarded.
    deleteRating: (
        _,
        component: string,
        ratingarea: string,
        contextlevel: string,
        instanceid: number,
        itemid: number,
        siteId?: string,
    ) => discardRows(CoreRatingSync, RATINGS, { component, ratingarea, contextlevel, instanceid, itemid }, siteId),
    // The sixth part of the address is the site, or undefined.
    getRatings: (offline, ...address: Address) => offline.getRatings(toItemSet(address), address[5]),
});

export const RATING_SYNC = adapt(CoreRatingSync, {
    getItemSetSyncId: (sync, ...address: Address) => sync.getItemSetSyncId(toItemSet(address)),
    // Callers can rely on a result here: when the set has none, they get empty lists. The IfNeeded
    // call below gives undefined in that case.
    syncItemSet: async (_, ...address: Address) =>
        (await syncItemSet(address, true)) ?? { updated: [] as number[], warnings: [] as string[] },
    syncItemSetIfNeeded: (_, ...address: Address) => syncItemSet(address, false),
});

/** Nothing when no rating of the set waits, or when it was synchronised a short time ago. */
async function syncItemSet(
    [component, ratingArea, contextLevel, instanceId, itemSetId, siteId]: Address,
    force: boolean,
): Promise<Omit<ItemSetSyncResult, 'itemSet'> | undefined> {
    const results = await CoreRatingSync.syncRatings(
        component,
        ratingArea,
        contextLevel,
        instanceId,
        itemSetId,
        force,
        siteId,
    );
    // Results of other sets are dropped. The comparison is strict, so a set given as the text '5'
    // doesn't match 5.
    const result = results.find(({ itemSet }) => itemSet.itemSetId === itemSetId);

    // The set itself is left out, since the caller named it.
    return result && { updated: result.updated, warnings: result.warnings };
}
