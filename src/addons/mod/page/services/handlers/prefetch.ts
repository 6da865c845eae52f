import { Injectable } from '@angular/core';
import { CoreCourseResourcePrefetchHandlerBase } from '@core/features/course/classes/resource-prefetch-handler';
import type { CourseModuleRecord } from '@core/features/course/services/types';
import { CoreUtils } from '@core/services/utils/utils';
import { makeSingleton } from '@core/singletons/singletons';
import { AddonModPage, AddonModPageProvider } from '../page';

/** Makes pages available without a connection: their text and all that is in it. */
@Injectable({ providedIn: 'root' })
export class AddonModPagePrefetchHandlerService extends CoreCourseResourcePrefetchHandlerBase {
    override name = 'AddonModPage';
    override modName = 'page';
    override component = AddonModPageProvider.COMPONENT;
    override updatesNames = /^configuration$|^.*files$/;

    override async downloadOrPrefetch(
        module: CourseModuleRecord,
        courseId: number,
        prefetch?: boolean,
        dirPath?: string,
    ): Promise<void> {
        await Promise.all([
            super.downloadOrPrefetch(module, courseId, prefetch, dirPath),
            // The screen does without it.
            CoreUtils.ignoreErrors(AddonModPage.getPageData(courseId, module.id)),
        ]);
    }

    override async invalidateContent(moduleId: number, courseId: number): Promise<void> {
        await AddonModPage.invalidateContent(moduleId, courseId);
    }

    async invalidateModule(module: CourseModuleRecord, courseId: number): Promise<void> {
        await AddonModPage.invalidatePageData(courseId);
    }
}

export const AddonModPagePrefetchHandler = makeSingleton(AddonModPagePrefetchHandlerService);
