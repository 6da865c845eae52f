import { Injectable } from '@angular/core';
import { CoreCourse } from '@core/features/course/services/course';
import { type ActivityInstance, getActivityInstance } from '@core/features/course/services/activity-instances';
import { CoreCourseLogHelper } from '@core/features/course/services/log-helper';
import type { ActivityWsOptions } from '@core/features/course/services/types';
import { CoreFilepool } from '@core/services/filepool';
import { CoreSites } from '@core/services/sites';
import { CoreUtils } from '@core/services/utils/utils';
import { makeSingleton } from '@core/singletons/singletons';

export interface PageRecord extends ActivityInstance {
    /** What is shown beside the text, in the site's own notation. */
    displayoptions: string;
    revision: number;

    /** Seconds. */
    timemodified: number;
}

/** Reads pages and tells the site that they were seen. */
@Injectable({ providedIn: 'root' })
export class AddonModPageProvider {
    static readonly COMPONENT = 'zqaModPage';

    protected readonly ROOT_CACHE_KEY = 'zqaModPage:';

    getPageData(courseId: number, cmId: number, options: ActivityWsOptions = {}): Promise<PageRecord> {
        return getActivityInstance<PageRecord>(
            {
                courseId,
                functionName: 'mod_page_get_pages_by_courses',
                listName: 'pages',
                cacheKey: this.getPageCacheKey(courseId),
                component: AddonModPageProvider.COMPONENT,
            },
            'coursemodule',
            cmId,
            { cmId, ...options },
        );
    }

    async invalidateContent(moduleId: number, courseId: number, siteId?: string): Promise<void> {
        const usedSiteId = siteId ?? CoreSites.getCurrentSiteId();

        await CoreUtils.allPromises([
            this.invalidatePageData(courseId, usedSiteId),
            CoreFilepool.invalidateFilesByComponent(usedSiteId, AddonModPageProvider.COMPONENT, moduleId),
            CoreCourse.invalidateModule(moduleId, usedSiteId),
        ]);
    }

    async invalidatePageData(courseId: number, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        await site.invalidateWsCacheForKey(this.getPageCacheKey(courseId));
    }

    /** Texts of pages are files: without the right to download them there is nothing to show. */
    async isPluginEnabled(siteId?: string): Promise<boolean> {
        return (await CoreSites.getSite(siteId)).canDownloadFiles();
    }

    logView(pageId: number, siteId?: string): Promise<void> {
        return CoreCourseLogHelper.log(
            'mod_page_view_page',
            { pageid: pageId },
            AddonModPageProvider.COMPONENT,
            pageId,
            siteId,
        );
    }

    protected getPageCacheKey(courseId: number): string {
        return `${this.ROOT_CACHE_KEY}page:${courseId}`;
    }
}

export const AddonModPage = makeSingleton(AddonModPageProvider);
