/*
 * Reads the user's starred courses through the site's cache and edits that cached list when a star
 * changes. Reading, editing and invalidating all use one cache key, so they must keep agreeing on
 * it. Reads and plain invalidation go to the current site, while a star is stored for the site
 * that is named.
 */
import { Injectable } from '@angular/core';
import type { ListedCourseRecord } from '@core/features/courses/services/types';
import { CoreSites } from '@core/services/sites';
import { makeSingleton } from '@core/singletons/singletons';

const CACHE_KEY = 'AddonBlockStarredCourses:starred';

/** Reads the courses that the user has starred. */
@Injectable({ providedIn: 'root' })
export class AddonBlockStarredCoursesProvider {
    async getStarredCourses(): Promise<ListedCourseRecord[]> {
        return CoreSites.getRequiredCurrentSite().read(
            'block_starredcourses_get_starred_courses',
            {},
            { cacheKey: CACHE_KEY },
        );
    }

    /** Applies to the cached list that the user has starred a course or removed its star. */
    async storeStar(course: ListedCourseRecord, isStarred: boolean, siteId: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        await site.editWsCacheForKey<ListedCourseRecord[]>(CACHE_KEY, courses => {
            // Taking the course out first keeps it from being listed twice when it is starred
            // again.
            const others = courses.filter(({ id }) => id !== course.id);
            // The array is changed in place, because the callback returns nothing. With 1 and 2
            // cached, starring 3 gives 3 1 2.
            courses.splice(0, courses.length, ...(isStarred ? [course] : []), ...others);
        });
        // Edited first and then invalidated: the next read asks the site, and without a connection
        // the edited list still serves.
        await site.invalidateWsCacheForKey(CACHE_KEY);
    }

    async invalidateStarredCourses(): Promise<void> {
        await CoreSites.getRequiredCurrentSite().invalidateWsCacheForKey(CACHE_KEY);
    }
}

export const AddonBlockStarredCourses = makeSingleton(AddonBlockStarredCoursesProvider);
