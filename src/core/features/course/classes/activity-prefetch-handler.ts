import { CoreNetworkError } from '@core/classes/errors/networkerror';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreConstants } from '@core/constants';
import { CoreFilterHelper } from '@core/features/filter/services/filter-helper';
import { CoreFilepool } from '@core/services/filepool';
import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import { ignoreErrors } from '@core/utils/promises';
import { CoreCourse } from '../services/course';
import type { ActivityDownloadHandler } from '../services/module-prefetch/handler';
import type { CourseModuleRecord } from '../services/types';
import { CoreCourseModulePrefetchHandlerBase } from './module-prefetch-handler';

/**
 * Base for activities that have data of their own. It downloads what the type's service reads in `readDetails`, and the files
 * of the description. Where there is more, override `prefetch`:
 *
 *     override prefetch(module: CourseModuleRecord, courseId: number): Promise<void> {
 *         return this.prefetchPackage(module, courseId, siteId => this.prefetchForum(module, courseId, siteId));
 *     }
 */
export class CoreCourseActivityPrefetchHandlerBase
    extends CoreCourseModulePrefetchHandlerBase
    implements ActivityDownloadHandler
{
    readonly hasData: boolean = true;

    async download(module: CourseModuleRecord, courseId: number, dirPath?: string): Promise<void> {
        return this.prefetch(module, courseId, false, dirPath);
    }

    async prefetch(module: CourseModuleRecord, courseId: number, _single?: boolean, _dirPath?: string): Promise<void> {
        return this.prefetchPackage(module, courseId, async siteId => {
            const service = await this.loadService?.();
            const options = { cmId: module.id, readingStrategy: ReadingStrategy.ONLY_NETWORK, siteId };
            const activity = await service?.getActivity(courseId, module.id, options);
            const files = this.getIntroFilesFromInstance(module, activity);

            await Promise.all([
                CoreFilepool.addFilesToQueue(siteId, files, this.component, module.id),
                activity && service?.readDetails?.(activity, options),
            ]);
        });
    }

    /**
     * Runs a download and keeps the activity's status right. A second call joins the download that is under way.
     *
     * @param downloadFunction Reads the activity's data and files from the site. A text that it gives is kept with the
     * status, see `CoreFilepool.getPackageExtra`.
     */
    async prefetchPackage(
        module: CourseModuleRecord,
        courseId: number,
        downloadFunction: (siteId: string) => Promise<unknown>,
        siteId = CoreSites.getCurrentSiteId(),
    ): Promise<void> {
        if (!CoreNetwork.isOnline()) {
            throw new CoreNetworkError();
        }
        if (this.isDownloading(module.id, siteId)) {
            return this.getOngoingDownload(module.id, siteId);
        }

        return this.addOngoingDownload(
            module.id,
            this.changeStatusAndPrefetch(module, courseId, downloadFunction, siteId),
            siteId,
        );
    }

    async setDownloading(id: number, siteId = CoreSites.getCurrentSiteId()): Promise<void> {
        await CoreFilepool.storePackageStatus(siteId, CoreConstants.DOWNLOADING, this.component, id);
    }

    async setDownloaded(id: number, siteId = CoreSites.getCurrentSiteId(), extra = ''): Promise<void> {
        await CoreFilepool.storePackageStatus(siteId, CoreConstants.DOWNLOADED, this.component, id, extra);
    }

    /** Takes back the last change, such as a download that failed. */
    async setPreviousStatus(id: number, siteId = CoreSites.getCurrentSiteId()): Promise<void> {
        await CoreFilepool.setPackagePreviousStatus(siteId, this.component, id);
    }

    /** @deprecated Use `setPreviousStatus`. */
    async setPreviousStatusAndReject(id: number, error?: unknown, siteId?: string): Promise<never> {
        await this.setPreviousStatus(id, siteId);

        throw error;
    }

    protected async changeStatusAndPrefetch(
        module: CourseModuleRecord,
        courseId: number,
        downloadFunction: (siteId: string) => Promise<unknown>,
        siteId = CoreSites.getCurrentSiteId(),
    ): Promise<void> {
        await this.setDownloading(module.id, siteId);

        try {
            await Promise.all([
                this.readForLinks(module, siteId),
                CoreCourse.getModule(module.id, courseId, undefined, false, true, siteId),
                // For its texts.
                CoreFilterHelper.getFilters('module', module.id, { courseId }, siteId),
            ]);

            const extra = await downloadFunction(siteId);
            await this.setDownloaded(module.id, siteId, typeof extra === 'string' ? extra : '');
        } catch (error) {
            // There is none if everything was deleted meanwhile.
            await ignoreErrors(this.setPreviousStatus(module.id, siteId));

            throw error;
        }
    }
}
