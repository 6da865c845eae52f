/*
 * Puts a user's rating into storage on the device, asks for its delivery to the site, and reads
 * back who has rated what. Giving a rating stores the row first and then delivers it; the online
 * call talks to the site, drops the cached list of raters and announces the new aggregate. Reading
 * and invalidating that list build their cache key with one function, so both need the same
 * arguments. Two events tell the rest of the app whether a rating still waits or has been
 * accepted.
 */
import { Injectable } from '@angular/core';
import { CoreError } from '@core/classes/errors/error';
import { CoreSite } from '@core/classes/site/site';
import type { WSPreSets } from '@core/classes/site/types';
import { CoreUser } from '@core/features/user/services/user';
import { CoreSites } from '@core/services/sites';
import { RATING_FEATURE, UNSET_RATING } from '@core/site-protocol/rating';
import { CoreEvents } from '@core/singletons/events';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import { CoreRatingOffline } from './rating-offline';
import { CoreRatingSync, RATINGS } from './rating-sync';
import type { AddRatingResult, RatingInfo, UserItemRating } from './types';

const CACHE_KEY = 'CoreRating:';

/** Older sites send pictures of raters that the app can't open. */
const RELEASES_WITH_PICTURES = ['3.6.5', '3.7.1', '3.8'];

/** Rates posts and entries, also without a connection, and knows who has rated them. */
@Injectable({ providedIn: 'root' })
export class CoreRatingProvider {
    /** Takes the user's rating away. */
    static readonly UNSET_RATING = UNSET_RATING;

    /** A rating waits on the device. */
    static readonly RATING_SAVED_EVENT = 'core_rating_saved';

    /** The site has accepted a rating. */
    static readonly AGGREGATE_CHANGED_EVENT = 'core_rating_aggregate_changed';

    /**
     * Gives, changes or takes away the user's rating.
     *
     * @param itemSetId What the thing is a part of, such as the discussion of a post. 0 without.
     * @param ratedUserId Who has written it.
     * @returns Nothing when the site gets the rating later. Rejects when it has refused it.
     */
    async addRating(
        component: string,
        ratingArea: string,
        contextLevel: string,
        instanceId: number,
        itemId: number,
        itemSetId: number,
        courseId: number,
        scaleId: number,
        rating: number,
        ratedUserId: number,
        aggregateMethod: number,
        siteId = CoreSites.getCurrentSiteId(),
    ): Promise<AddRatingResult | undefined> {
        const row = {
            component,
            ratingarea: ratingArea,
            contextlevel: contextLevel,
            instanceid: instanceId,
            itemid: itemId,
            itemsetid: itemSetId,
            courseid: courseId,
            scaleid: scaleId,
            rating,
            rateduserid: ratedUserId,
            aggregation: aggregateMethod,
            timecreated: (await CoreSites.getSite(siteId)).clock.now(),
        };

        // Stored before delivery is tried, so the rating is already on the device if the
        // connection fails or the app is closed in between.
        await CoreRatingOffline.addRating(row, siteId);
        const result = await CoreRatingSync.deliverForAnswer(RATINGS, row, siteId);

        // No result means that the site has not answered yet, so listeners are told that the
        // rating waits. When there is a result, this event is left out.
        if (!result) {
            CoreEvents.trigger(
                CoreRatingProvider.RATING_SAVED_EVENT,
                { component, ratingArea, contextLevel, instanceId, itemSetId, itemId },
                siteId,
            );
        }

        return result?.answer;
    }

    /**
     * Sends a rating straight to the site without storing it on the device. It rejects when the
     * call fails or the answer reports no success, and otherwise resolves with the answer,
     * including the new aggregate if the site gave one.
     */
    async addRatingOnline(
        component: string,
        ratingArea: string,
        contextLevel: string,
        instanceId: number,
        itemId: number,
        scaleId: number,
        rating: number,
        ratedUserId: number,
        aggregateMethod: number,
        siteId?: string,
    ): Promise<AddRatingResult> {
        const site = await CoreSites.getSite(siteId);
        const result = await site.write<AddRatingResult>('core_rating_add_rating', {
            contextlevel: contextLevel,
            instanceid: instanceId,
            component,
            ratingarea: ratingArea,
            itemid: itemId,
            scaleid: scaleId,
            rating,
            rateduserid: ratedUserId,
            aggregation: aggregateMethod,
        });
        // Thrown before the steps below, so an unsuccessful answer neither drops the cached list
        // nor announces an aggregate.
        if (!result.success) {
            throw new CoreError(Translate.instant('core.errorunreadableanswer'));
        }

        // The site has the rating by now, so a failure to drop the cache must not make the whole
        // call look failed. Passing undefined for the sort picks the default, which makes this the
        // key of the list sorted by timemodified.
        await ignoreErrors(
            this.invalidateRatingItems(
                contextLevel,
                instanceId,
                component,
                ratingArea,
                itemId,
                scaleId,
                undefined,
                site.getId(),
            ),
        );
        // Comes after the invalidation, so a listener that fetches the raters again does so when
        // the old list has already been dealt with.
        CoreEvents.trigger(
            CoreRatingProvider.AGGREGATE_CHANGED_EVENT,
            {
                contextLevel,
                instanceId,
                component,
                ratingArea,
                itemId,
                aggregate: result.aggregate,
                count: result.count,
            },
            site.getId(),
        );

        return result;
    }

    /** Who has rated a thing, and how. */
    async getItemRatings(
        contextLevel: string,
        instanceId: number,
        component: string,
        ratingArea: string,
        itemId: number,
        scaleId: number,
        sort = 'timemodified',
        courseId?: number,
        siteId?: string,
        ignoreCache = false,
    ): Promise<UserItemRating[]> {
        const site = await CoreSites.getSite(siteId);
        // Ignoring the cache switches off both reading from it and falling back on it in an
        // emergency, so old data can't stand in for a failed request. Otherwise the spread of
        // undefined adds nothing.
        const preSets: WSPreSets = {
            cacheKey: getItemRatingsCacheKey(contextLevel, instanceId, component, ratingArea, itemId, scaleId, sort),
            updateFrequency: CoreSite.FREQUENCY_RARELY,
            ...(ignoreCache ? { getFromCache: false, emergencyCache: false } : undefined),
        };
        const { ratings } = await site.read<{ ratings: UserItemRating[] }>(
            'core_rating_get_item_ratings',
            {
                contextlevel: contextLevel,
                instanceid: instanceId,
                component,
                ratingarea: ratingArea,
                itemid: itemId,
                scaleid: scaleId,
                sort,
            },
            preSets,
        );

        if (!site.isVersionGreaterEqualThan(RELEASES_WITH_PICTURES)) {
            await Promise.all(
                ratings.map(async rating => {
                    // One profile that can't be loaded must not lose the whole list, so that rater
                    // gets an empty picture URL instead.
                    const profile = await ignoreErrors(
                        CoreUser.getProfile(rating.userid, courseId, true, site.getId()),
                    );
                    rating.userpictureurl = profile?.profileimageurl ?? '';
                }),
            );
        }

        return ratings;
    }

    /**
     * Makes the stored list of raters outdated. The sort is part of the key, so a list read in
     * another order is a separate entry and stays untouched.
     */
    async invalidateRatingItems(
        contextLevel: string,
        instanceId: number,
        component: string,
        ratingArea: string,
        itemId: number,
        scaleId: number,
        sort = 'timemodified',
        siteId?: string,
    ): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        await site.invalidateWsCacheForKey(
            getItemRatingsCacheKey(contextLevel, instanceId, component, ratingArea, itemId, scaleId, sort),
        );
    }

    /** Joins what came in several answers about one activity. Newer answers come later in the list. */
    mergeRatingInfos(infos: (RatingInfo | undefined)[]): RatingInfo | undefined {
        const known = infos.filter(info => !!info);
        if (!known.length) {
            return undefined;
        }

        const scales = known.flatMap(info => info.scales ?? []).map(scale => [scale.id, scale] as const);
        // Later pairs overwrite earlier ones with the same id: if item 7 comes with count 1 and
        // then with count 2, the entry with count 2 stays. Number-like keys are listed in
        // ascending order, so items 9 and 4 come out as 4 and 9.
        const ratings = known.flatMap(info => info.ratings ?? []).map(rating => [rating.itemid, rating] as const);

        // The other fields, such as the rights, come from the first answer. Scales and ratings
        // become arrays even if no answer had them.
        return {
            ...known[0],
            scales: Object.values(Object.fromEntries(scales)),
            ratings: Object.values(Object.fromEntries(ratings)),
        };
    }

    /** Keeps on the device who has rated the things of an activity. */
    async prefetchRatings(
        contextLevel: string,
        instanceId: number,
        scaleId: number,
        courseId: number,
        ratingInfo?: RatingInfo,
        siteId?: string,
    ): Promise<void> {
        if (!ratingInfo?.ratings || !canSeeRaters(ratingInfo)) {
            return;
        }

        const { component, ratingarea, ratings } = ratingInfo;
        const site = await CoreSites.getSite(siteId);
        // Items with a count of 0 or none are skipped, as there is nobody to list. The last
        // argument bypasses the cache, and one failing list rejects the whole prefetch.
        const lists = await Promise.all(
            ratings
                .filter(({ count }) => count)
                .map(({ itemid }) =>
                    this.getItemRatings(
                        contextLevel,
                        instanceId,
                        component,
                        ratingarea,
                        itemid,
                        scaleId,
                        undefined,
                        courseId,
                        site.getId(),
                        true,
                    ),
                ),
        );

        // On these sites the raters' pictures come from their profiles, so those are needed on the
        // device too. Somebody who has rated three items is in this list three times.
        if (!site.isVersionGreaterEqualThan(RELEASES_WITH_PICTURES)) {
            await CoreUser.prefetchProfiles(
                lists.flat().map(({ userid }) => userid),
                courseId,
                site.getId(),
            );
        }
    }

    isRatingDisabledInSite(site = CoreSites.getCurrentSite()): boolean {
        return !!site?.isFeatureDisabled(RATING_FEATURE);
    }

    async isRatingDisabled(siteId?: string): Promise<boolean> {
        return this.isRatingDisabledInSite(await CoreSites.getSite(siteId));
    }
}

export const CoreRating = makeSingleton(CoreRatingProvider);

/**
 * The order of the parts matters, as it decides which list a key belongs to. Post 7 in module 12
 * with scale 1 could give CoreRating:module:12:mod_forum:post:7:1:timemodified.
 */
function getItemRatingsCacheKey(...parts: (string | number)[]): string {
    return CACHE_KEY + parts.join(':');
}

/** Whether the user may see who has given which rating. */
export function canSeeRaters({ canviewany, canviewall }: RatingInfo): boolean {
    return !!(canviewany || canviewall);
}
