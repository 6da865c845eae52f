/*
 * Reads badges from a site and describes their shape. There are two ways in, the list of a user's
 * badges and a single badge by its hash, and each keeps its answer in the site's cache under a key
 * of its own. On sites that can't look up a hash, the single badge is searched for in the user's
 * own list. The invalidate methods build the same keys as the reading ones, so that the next read
 * asks the site again.
 */
import { Injectable } from '@angular/core';
import { CoreError } from '@core/classes/errors/error';
import { CoreSite } from '@core/classes/site/site';
import { CoreSites } from '@core/services/sites';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import { areBadgesEnabled } from '../enabled';

/** A badge that somebody has got. */
export interface IssuedBadge {
    id: number;
    name: string;
    description: string;

    /** Address of its picture. */
    badgeurl: string;

    /** Names this award of it, on the whole site. */
    uniquehash: string;

    /** Missing for badges of the site itself. */
    courseid?: number | null;
    coursefullname?: string;

    /** Seconds. */
    dateissued: number;
    /**
     * Seconds. Missing, null or 0 if it doesn't expire.
     */
    dateexpire?: number | null;
    issuername?: string;
    issuerurl?: string;
    issuercontact?: string;
    /**
     * Sites may leave out the recipient; the page of the badge then falls back on the user of the
     * list.
     */
    recipientid?: number;
    recipientfullname?: string;
    version?: string;
    language?: string;
    imageauthorname?: string;
    imageauthoremail?: string;
    imageauthorurl?: string;
    imagecaption?: string;

    /** Somebody else who stands for it. */
    endorsement?: {
        issuername: string;
        issuerurl: string;
        issueremail: string;
        claimid?: string;
        claimcomment?: string;

        /** Seconds. */
        dateissued?: number;
    };

    /** Skills or standards that it stands for. */
    alignment?: { id?: number; targetname?: string; targeturl?: string }[];
    relatedbadges?: { id: number; name: string }[];
}

/**
 * Starts every key below, which keeps them apart from those of other features.
 */
const CACHE_KEY = 'zqaBadges:';

/** Knows what people have been honoured for. */
@Injectable({ providedIn: 'root' })
export class AddonBadgesProvider {
    /**
     * Fails if the site can't be found, rather than answering false.
     */
    async isPluginEnabled(siteId?: string): Promise<boolean> {
        return areBadgesEnabled(await CoreSites.getSite(siteId));
    }

    /** @param courseId 0 for the badges of all courses and of the site. */
    async getUserBadges(courseId: number, userId: number, siteId?: string): Promise<IssuedBadge[]> {
        const site = await CoreSites.getSite(siteId);
        const { badges } = await site.read<{ badges: IssuedBadge[] }>(
            'core_badges_get_user_badges',
            { courseid: courseId, userid: userId },
            {
                cacheKey: this.getUserBadgesCacheKey(courseId, userId),
                updateFrequency: CoreSite.FREQUENCY_RARELY,
                typeExpected: 'record',
            },
        );

        return badges;
    }

    /** A badge of anybody. Older sites only tell of the user's own. */
    async getUserBadgeByHash(hash: string, siteId?: string): Promise<IssuedBadge> {
        const site = await CoreSites.getSite(siteId);
        // The fallback asks for course 0, which covers all courses, and for the user of this site.
        // Somebody else's badge isn't in that list, so it ends as not found. The site's own id is
        // passed on, so that both steps stay on the same site.
        const badges = site.wsAvailable('core_badges_get_user_badge_by_hash')
            ? (
                  await site.read<{ badge: IssuedBadge[] }>(
                      'core_badges_get_user_badge_by_hash',
                      { hash },
                      { cacheKey: this.getBadgeCacheKey(hash), updateFrequency: CoreSite.FREQUENCY_RARELY },
                  )
              ).badge
            : await this.getUserBadges(0, site.getUserId(), site.getId());
        // Needed for both ways: the call by hash answers with a list too, and the fallback brings
        // all of the user's badges.
        const badge = badges.find(({ uniquehash }) => uniquehash === hash);

        // An empty list ends here as well, so callers get a badge or an error, never undefined.
        if (!badge) {
            throw new CoreError(Translate.instant('addon.badges.notfound'));
        }

        return badge;
    }

    async invalidateUserBadges(courseId: number, userId: number, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        // Clears this one pair only. The list for course 0 and that of course 3 are separate
        // answers, even where they hold the same badge.
        await site.invalidateWsCacheForKey(this.getUserBadgesCacheKey(courseId, userId));
    }

    async invalidateUserBadgeByHash(hash: string, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        // Both, because getUserBadgeByHash() may have read from either, depending on the site.
        await Promise.all([
            site.invalidateWsCacheForKey(this.getBadgeCacheKey(hash)),
            this.invalidateUserBadges(0, site.getUserId(), site.getId()),
        ]);
    }

    /**
     * Course 3 and user 7 give "zqaBadges:badges:3:7". Both belong in the key, or one list would
     * be returned for another.
     */
    protected getUserBadgesCacheKey(courseId: number, userId: number): string {
        return `${CACHE_KEY}badges:${courseId}:${userId}`;
    }

    /**
     * "badge:" instead of "badges:" keeps single badges apart from the lists.
     */
    protected getBadgeCacheKey(hash: string): string {
        return `${CACHE_KEY}badge:${hash}`;
    }
}

export const AddonBadges = makeSingleton(AddonBadgesProvider);
