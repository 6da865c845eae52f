import { Injectable } from '@angular/core';
import { type ActivityInstance, getActivityInstance } from '@core/features/course/services/activity-instances';
import { CoreCourse } from '@core/features/course/services/course';
import { CoreCourseLogHelper } from '@core/features/course/services/log-helper';
import type { ActivityWsOptions } from '@core/features/course/services/types';
import { CoreFilepool } from '@core/services/filepool';
import { CoreSites } from '@core/services/sites';
import { CoreUtils } from '@core/services/utils/utils';
import { makeSingleton } from '@core/singletons/singletons';

export interface ResourceRecord extends ActivityInstance {
    /** How the teacher wants the file to be shown. */
    display: number;
    displayoptions: string;
    timemodified: number;
}

/** Reads file resources and tells the site that they were seen. */
@Injectable({ providedIn: 'root' })
export class AddonModResourceProvider {
    static readonly COMPONENT = 'zqaModResource';

    protected readonly ROOT_CACHE_KEY = 'zqaModResource:';

    getResourceData(courseId: number, cmId: number, options: ActivityWsOptions = {}): Promise<ResourceRecord> {
        return getActivityInstance<ResourceRecord>(
            {
                courseId,
                functionName: 'mod_resource_get_resources_by_courses',
                listName: 'resources',
                cacheKey: this.getResourceCacheKey(courseId),
                component: AddonModResourceProvider.COMPONENT,
            },
            'coursemodule',
            cmId,
            { cmId, ...options },
        );
    }

    async invalidateContent(moduleId: number, courseId: number, siteId?: string): Promise<void> {
        const usedSiteId = siteId ?? CoreSites.getCurrentSiteId();

        await CoreUtils.allPromises([
            this.invalidateResourceData(courseId, usedSiteId),
            CoreFilepool.invalidateFilesByComponent(usedSiteId, AddonModResourceProvider.COMPONENT, moduleId),
            CoreCourse.invalidateModule(moduleId, usedSiteId, 'resource'),
        ]);
    }

    async invalidateResourceData(courseId: number, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        await site.invalidateWsCacheForKey(this.getResourceCacheKey(courseId));
    }

    async isPluginEnabled(siteId?: string): Promise<boolean> {
        return (await CoreSites.getSite(siteId)).canDownloadFiles();
    }

    async logView(resourceId: number, _name?: string, siteId?: string): Promise<void> {
        await CoreCourseLogHelper.log(
            'mod_resource_view_resource',
            { resourceid: resourceId },
            AddonModResourceProvider.COMPONENT,
            resourceId,
            siteId,
        );
    }

    protected getResourceCacheKey(courseId: number): string {
        return `${this.ROOT_CACHE_KEY}resource:${courseId}`;
    }
}

export const AddonModResource = makeSingleton(AddonModResourceProvider);
