/*
 * Reads the list of recently opened items from the site and keeps its cached copy current between
 * reads. One cache key links the methods: the read fills it, storeView edits it, and invalidation
 * makes the next read ask the site again.
 */
import { Injectable } from '@angular/core';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreCourse } from '@core/features/course/services/course';
import { CoreCourses } from '@core/features/courses/services/courses';
import { CoreSites } from '@core/services/sites';
import type { CoreEventsData } from '@core/singletons/events';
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

type ModuleView = Pick<CoreEventsData['course_module_viewed'], 'courseId' | 'cmId' | 'timeaccess'>;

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

    /** Puts an activity that the user has just opened first in the cached list. */
    async storeView({ courseId, cmId, timeaccess }: ModuleView, siteId: string): Promise<void> {
        // The view may belong to a site other than the current one, so the site is taken from the
        // id.
        const site = await CoreSites.getSite(siteId);
        // Stays false unless the edit below sees a list without the activity, and then no details
        // are looked up.
        let isMissing = false;
        // Changes the array in place, because the edit callbacks return nothing. Opening 18 in a
        // list of 12, 15, 18 gives 18, 12, 15, and a time of 1700000000500 milliseconds is stored
        // as 1700000000 seconds.
        const putFirst = (items: RecentlyAccessedItem[], item: RecentlyAccessedItem): void => {
            const others = items.filter(({ cmid }) => cmid !== cmId);
            items.splice(0, items.length, { ...item, timeaccess: Math.floor(timeaccess / 1000) }, ...others);
        };

        await site.editWsCacheForKey<RecentlyAccessedItem[]>(CACHE_KEY, items => {
            const item = items.find(({ cmid }) => cmid === cmId);
            isMissing = !item;
            if (item) {
                putFirst(items, item);
            }
        });
        await site.invalidateWsCacheForKey(CACHE_KEY);

        // The event has only ids, so a new entry needs the activity's name and type and the
        // course's full name.
        if (isMissing) {
            const [{ name, modname }, { fullname }] = await Promise.all([
                CoreCourse.getModuleBasicInfo(cmId, { readingStrategy: ReadingStrategy.PREFER_CACHE, siteId }),
                CoreCourses.getUserCourse(courseId, true, siteId),
            ]);
            // The site has given this entry no id yet, hence 0. The time is still in milliseconds;
            // putFirst replaces it with seconds.
            const item = {
                id: 0,
                courseid: courseId,
                cmid: cmId,
                modname,
                name,
                coursename: fullname,
                timeaccess,
                viewurl: `${site.getURL()}/mod/${modname}/view.php?id=${cmId}`,
            };
            // Looks through the list again, so an entry added for the same activity during the
            // lookups is replaced, not doubled.
            await site.editWsCacheForKey<RecentlyAccessedItem[]>(CACHE_KEY, items => putFirst(items, item));
        }
    }

    async invalidateRecentItems(): Promise<void> {
        await CoreSites.getRequiredCurrentSite().invalidateWsCacheForKey(CACHE_KEY);
    }
}

export const AddonBlockRecentlyAccessedItems = makeSingleton(AddonBlockRecentlyAccessedItemsProvider);
