/*
 * Stores ratings in the database of a site and finds them again, one by one or by set.
 * `getItemSets` tells which sets have something waiting, and `getRatings` then gives the rows of
 * one of them. `getItemSet` turns the column names of a row into the property names that the rest
 * of the feature uses. No row is deleted here.
 */
import { Injectable } from '@angular/core';
import { CoreSites } from '@core/services/sites';
import { makeSingleton } from '@core/singletons/singletons';
import { ignoreErrors } from '@core/utils/promises';
import { type OfflineRatingRow, RATINGS_TABLE } from './database/rating';
import type { RatingItemSet } from './types';

/** Keeps ratings until the site has them. */
@Injectable({ providedIn: 'root' })
export class CoreRatingOfflineProvider {
    /** Rejects when there is none. */
    async getRating(
        contextLevel: string,
        instanceId: number,
        component: string,
        ratingArea: string,
        itemId: number,
        siteId?: string,
    ): Promise<OfflineRatingRow> {
        const db = await CoreSites.getSiteDb(siteId);

        // These five columns are the primary key, so at most one row fits.
        return db.getRecord(RATINGS_TABLE, {
            component,
            ratingarea: ratingArea,
            contextlevel: contextLevel,
            instanceid: instanceId,
            itemid: itemId,
        });
    }

    /** Takes the place of a rating of the same thing that still waits. */
    async addRating(row: OfflineRatingRow, siteId?: string): Promise<void> {
        const db = await CoreSites.getSiteDb(siteId);

        await db.insertRecord(RATINGS_TABLE, row);
    }

    /** Of all activities unless one is named, and of all sets of things unless one is. */
    async getItemSets(
        component: string,
        ratingArea: string,
        contextLevel?: string,
        instanceId?: number,
        itemSetId?: number,
        siteId?: string,
    ): Promise<RatingItemSet[]> {
        const db = await CoreSites.getSiteDb(siteId);
        // The activity counts only if both its level and its id are given and the id isn't 0; a
        // level alone narrows nothing down. A set id of 0 likewise means all sets. DISTINCT leaves
        // one row for each set: three waiting posts of one discussion give one set, not three.
        const rows = await db.getRecords<OfflineRatingRow>(
            RATINGS_TABLE,
            {
                component,
                ratingarea: ratingArea,
                ...(contextLevel && instanceId ? { contextlevel: contextLevel, instanceid: instanceId } : undefined),
                ...(itemSetId ? { itemsetid: itemSetId } : undefined),
            },
            '',
            'DISTINCT component, ratingarea, contextlevel, instanceid, itemsetid, courseid',
        );

        return rows.map(getItemSet);
    }

    /** The ratings of a set that wait. */
    async getRatings(itemSet: RatingItemSet, siteId?: string): Promise<OfflineRatingRow[]> {
        const db = await CoreSites.getSiteDb(siteId);

        // The course of the set isn't compared.
        return db.getRecords(RATINGS_TABLE, {
            component: itemSet.component,
            ratingarea: itemSet.ratingArea,
            contextlevel: itemSet.contextLevel,
            instanceid: itemSet.instanceId,
            itemsetid: itemSet.itemSetId,
        });
    }

    /** Takes the same arguments as `getItemSets`. */
    async hasRatings(...which: Parameters<CoreRatingOfflineProvider['getItemSets']>): Promise<boolean> {
        // If the database can't be read, the answer is false rather than a rejection.
        return (await ignoreErrors(this.getItemSets(...which), [])).length > 0;
    }
}

export const CoreRatingOffline = makeSingleton(CoreRatingOfflineProvider);

/**
 * Reads just the six columns that `getItemSets` selects, so it works for those partial rows as
 * well as for whole ones.
 */
export function getItemSet(row: OfflineRatingRow): RatingItemSet {
    return {
        component: row.component,
        ratingArea: row.ratingarea,
        contextLevel: row.contextlevel,
        instanceId: row.instanceid,
        itemSetId: row.itemsetid,
        courseId: row.courseid,
    };
}
