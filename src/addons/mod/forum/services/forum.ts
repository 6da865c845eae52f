import { Injectable } from '@angular/core';
import { CoreSite } from '@core/classes/site/site';
import type { ReadingStrategy } from '@core/classes/site/types';
import { CoreSites } from '@core/services/sites';
import { makeSingleton } from '@core/singletons/singletons';

export interface ForumRecord {
    id: number;
    cmid: number;
    course: number;

    /** "news" marks the site's announcements. */
    type: string;
    name: string;
}

/** Reads the forums of courses. */
@Injectable({ providedIn: 'root' })
export class AddonModForumProvider {
    async getCourseForums(
        courseId: number,
        options: { siteId?: string; readingStrategy?: ReadingStrategy } = {},
    ): Promise<ForumRecord[]> {
        const site = await CoreSites.getSite(options.siteId);

        return site.read<ForumRecord[]>(
            'mod_forum_get_forums_by_courses',
            { courseids: [courseId] },
            {
                cacheKey: this.getForumDataCacheKey(courseId),
                updateFrequency: CoreSite.FREQUENCY_RARELY,
                ...CoreSites.getReadingStrategyPreSets(options.readingStrategy),
            },
        );
    }

    async invalidateForumData(courseId: number): Promise<void> {
        await CoreSites.getCurrentSite()?.invalidateWsCacheForKey(this.getForumDataCacheKey(courseId));
    }

    protected getForumDataCacheKey(courseId: number): string {
        return `mmaModForum:forum:${courseId}`;
    }
}

export const AddonModForum = makeSingleton(AddonModForumProvider);
