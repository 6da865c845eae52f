import { Injectable } from '@angular/core';
import type { Outbox, SyncResult } from '@core/classes/outbox/outbox';
import { CoreOutboxSyncProvider } from '@core/classes/outbox/outbox-sync';
import { getAttemptedRows } from '@core/classes/outbox/rows';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreCourse } from '@core/features/course/services/course';
import { SYNC_TABLE_NAME, type SyncRecordRow } from '@core/services/database/sync';
import { CoreSites } from '@core/services/sites';
import { UNSET_RATING } from '@core/site-protocol/rating';
import { CoreEvents } from '@core/singletons/events';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import { allPromises, ignoreErrors } from '@core/utils/promises';
import { SITE_TIME_LEAD } from '@core/utils/site-clock';
import { type OfflineRatingRow, RATINGS_TABLE } from './database/rating';
import { updateRatedResponse } from './rated-responses';
import { CoreRating } from './rating';
import { CoreRatingOffline, getItemSet } from './rating-offline';
import type { AddRatingResult, RatedItemEntry, RatingItemSet, UserItemRating } from './types';

interface RatingSyncResult extends SyncResult {
    /** Of the rating that was sent last. */
    answer?: AddRatingResult;
}

export interface ItemSetSyncResult {
    itemSet: RatingItemSet;

    /** Ids of the things whose ratings wait no more: the site has accepted or refused them. */
    updated: number[];

    /** About refused ratings, ready to be shown. */
    warnings: string[];
}

export const RATINGS: Outbox<OfflineRatingRow, RatingSyncResult> = {
    table: RATINGS_TABLE,
    isTrivial: true,

    getItem(row) {
        const itemSet = getItemSet(row);

        return {
            syncId: CoreRatingSync.getItemSetSyncId(itemSet),
            name: siteId => getActivityName(itemSet, siteId),
            courseId: row.courseid,
            event: itemSet,
        };
    },

    async send(row, siteId) {
        const answer = await CoreRating.addRatingOnline(
            row.component,
            row.ratingarea,
            row.contextlevel,
            row.instanceid,
            row.itemid,
            row.scaleid,
            row.rating,
            row.rateduserid,
            row.aggregation,
            siteId,
        );

        const { aggregate, count } = answer;
        const changes = aggregate === undefined ? {} : { aggregatestr: aggregate, count };
        await ignoreErrors(updateRatedResponse(row, siteId, { ...getOwnRating(row), ...changes }));

        return { answer };
    },

    // Where one was sent but got no answer, it is this one.
    isOnSite: async (row, siteId) => !!(await findLater(row, siteId)),

    versions: {
        column: 'timecreated',

        /** Wherever the user has rated it, the last time counts. */
        async read(row, siteId) {
            const later = await findLater(row, siteId);
            if (!later || (later.timemodified - SITE_TIME_LEAD) * 1000 <= (row.timecreated ?? 0)) {
                return undefined;
            }

            await ignoreErrors(updateRatedResponse(row, siteId));

            return { id: later.timemodified, reason: Translate.instant('core.warningchangedonsite') };
        },
    },

    async whenSent(row, siteId) {
        // `send` wasn't called if the site had the rating already.
        await ignoreErrors(updateRatedResponse(row, siteId, getOwnRating(row)));
        CoreEvents.trigger('core_rating_accepted', row, siteId);
    },
};

/** Sends stored ratings. Those of a discussion, or of all entries of an activity, go together. */
@Injectable({ providedIn: 'root' })
export class CoreRatingSyncProvider extends CoreOutboxSyncProvider<RatingSyncResult> {
    /** Ratings of a set wait no more. Has the `RatingItemSet` and its warnings. */
    static readonly SYNCED_EVENT = 'core_rating_synced';

    override readonly syncedEvent = CoreRatingSyncProvider.SYNCED_EVENT;
    protected override readonly componentTranslatableString = 'core.rating.ratings';
    protected override readonly outboxes = [RATINGS];

    constructor() {
        super('CoreRatingSyncProvider');
    }

    getItemSetSyncId(itemSet: Omit<RatingItemSet, 'courseId'>): string {
        const { component, ratingArea, contextLevel, instanceId, itemSetId } = itemSet;

        return `itemSet#${[component, ratingArea, contextLevel, instanceId, itemSetId].join('#')}`;
    }

    /**
     * For activities that synchronise all of theirs at once. Leave out what shall not narrow it down.
     *
     * @param force Sends also what was tried a short time ago.
     */
    async syncRatings(
        component: string,
        ratingArea: string,
        contextLevel?: string,
        instanceId?: number,
        itemSetId?: number,
        force = false,
        siteId = CoreSites.getCurrentSiteId(),
    ): Promise<ItemSetSyncResult[]> {
        const itemSets = await CoreRatingOffline.getItemSets(
            component,
            ratingArea,
            contextLevel,
            instanceId,
            itemSetId,
            siteId,
        );
        const results: ItemSetSyncResult[] = [];

        await allPromises(
            itemSets.map(async itemSet => {
                const syncId = this.getItemSetSyncId(itemSet);
                const waiting = await CoreRatingOffline.getRatings(itemSet, siteId);
                const result = await (force ? this.syncItem(syncId, siteId) : this.syncItemIfNeeded(syncId, siteId));

                if (result) {
                    const stillWaiting = await CoreRatingOffline.getRatings(itemSet, siteId);
                    const updated = waiting
                        .map(({ itemid }) => itemid)
                        .filter(id => !stillWaiting.some(({ itemid }) => itemid === id));

                    results.push({ itemSet, updated, warnings: result.warnings });
                }
            }),
        );
        void ignoreErrors(this.tellAllWarnings([component, ratingArea, contextLevel, instanceId], siteId));

        return results;
    }

    /** Tells as well of ratings that were refused while the activity was closed. */
    private async tellAllWarnings(address: unknown[], siteId: string): Promise<void> {
        const beginning = `itemSet#${address.filter(Boolean).join('#')}#`;
        const db = await CoreSites.getSiteDb(siteId);
        const records = await db.getRecordsSelect<SyncRecordRow>(
            SYNC_TABLE_NAME,
            'component = ? AND substr(id, 1, length(?)) = ?',
            [this.component, beginning, beginning],
        );

        for (const { id } of records) {
            await this.tellWarnings(id, siteId);
        }
    }
}

export const CoreRatingSync = makeSingleton(CoreRatingSyncProvider);

const getOwnRating = ({ rating }: OfflineRatingRow): Partial<RatedItemEntry> => ({
    rating: rating === UNSET_RATING ? null : rating,
});

/** The user's rating of the same thing that the site has got since. Who may not see ratings there isn't told. */
async function findLater(row: OfflineRatingRow, siteId: string): Promise<UserItemRating | undefined> {
    const { contextlevel, instanceid, component, ratingarea, itemid, scaleid, courseid, timecreated } = row;
    const begun = await getAttemptedRows<OfflineRatingRow>(await CoreSites.getSiteDb(siteId), RATINGS);
    const isEarlierOne = (other: OfflineRatingRow): boolean =>
        other.component === component && other.itemid === itemid && other.timecreated !== timecreated;
    // What the user has replaced may have reached the site late.
    if (begun.some(isEarlierOne)) {
        return undefined;
    }

    const ratings = await CoreRating.getItemRatings(
        contextlevel,
        instanceid,
        component,
        ratingarea,
        itemid,
        scaleid,
        undefined,
        courseid,
        siteId,
        true,
    );
    const userId = (await CoreSites.getSite(siteId)).getUserId();

    return ratings.find(
        ({ userid, timemodified }) => userid === userId && timemodified * 1000 > (timecreated ?? Infinity),
    );
}

async function getActivityName({ contextLevel, instanceId }: RatingItemSet, siteId: string): Promise<string> {
    if (contextLevel !== 'module') {
        return '';
    }

    const { name } = await CoreCourse.getModuleBasicInfo(instanceId, {
        readingStrategy: ReadingStrategy.PREFER_CACHE,
        siteId,
    });

    return name;
}
