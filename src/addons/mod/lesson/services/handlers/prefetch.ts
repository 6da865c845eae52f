import { Injectable } from '@angular/core';
import { CoreCourseActivityPrefetchHandlerBase } from '@core/features/course/classes/activity-prefetch-handler';
import type { CourseModuleRecord } from '@core/features/course/services/types';
import type { RemoteFileInfo } from '@core/services/file-helper';
import type { DownloadSizeInfo } from '@core/services/plugin-file-delegate';
import { makeSingleton } from '@core/singletons/singletons';
import { LESSON_COMPONENT } from '../../component';
import type { AddonModLessonProvider } from '../lesson';

const loadDownload = () => import('../lesson-download');

/** Has lessons go on without a connection, and keeps for teachers what people have done. */
@Injectable({ providedIn: 'root' })
export class AddonModLessonPrefetchHandlerService extends CoreCourseActivityPrefetchHandlerBase {
    override name = 'AddonModLesson';
    override modName = 'lesson';
    override component = LESSON_COMPONENT;

    // What somebody does in a timed lesson makes no copy old.
    override updatesNames =
        /^configuration$|^.*files$|^grades$|^gradeitems$|^pages$|^answers$|^questionattempts$|^pagesviewed$/;

    async isDownloadable(module: CourseModuleRecord, courseId: number): Promise<boolean> {
        return (await loadDownload()).isDownloadable(module, courseId);
    }

    /** @param single Whether the user waits for this very lesson, and so can be asked for its password. */
    override async getDownloadSize(
        module: CourseModuleRecord,
        courseId: number,
        single = false,
    ): Promise<DownloadSizeInfo> {
        return (await loadDownload()).getDownloadSize(module, courseId, single);
    }

    override async getFiles(module: CourseModuleRecord, courseId: number): Promise<RemoteFileInfo[]> {
        const lesson = await (await this.loadService()).getLesson(courseId, module.id);

        return [...this.getIntroFilesFromInstance(module, lesson), ...(lesson.mediafiles ?? [])];
    }

    /** Whether the user may open it decides about downloads, too. */
    override async invalidateModule(module: CourseModuleRecord, courseId: number): Promise<void> {
        const service = await this.loadService();

        await Promise.all([
            super.invalidateModule(module, courseId),
            service.invalidateAccessInformation(module.instance ?? 0),
        ]);
    }

    override prefetch(module: CourseModuleRecord, courseId: number, single = false): Promise<void> {
        return this.prefetchPackage(module, courseId, async siteId => {
            const { prefetchLesson } = await loadDownload();

            await prefetchLesson(module, courseId, single, siteId);
        });
    }

    /** What waits goes first, so that the copy has it. */
    async sync(module: CourseModuleRecord, _courseId: number, siteId?: string): Promise<unknown> {
        const { AddonModLessonSync } = await import('../lesson-sync');

        return AddonModLessonSync.syncLesson(module.instance ?? 0, false, siteId);
    }

    protected override async loadService(): Promise<AddonModLessonProvider> {
        return (await import('../lesson')).AddonModLesson;
    }
}

export const AddonModLessonPrefetchHandler = makeSingleton(AddonModLessonPrefetchHandlerService);
