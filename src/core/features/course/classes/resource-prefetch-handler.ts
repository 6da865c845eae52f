import { CoreNetworkError } from '@core/classes/errors/networkerror';
import { CoreConstants } from '@core/constants';
import { CoreFilterHelper } from '@core/features/filter/services/filter-helper';
import type { RemoteFileInfo } from '@core/services/file-helper';
import { CoreFilepool } from '@core/services/filepool';
import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import { CoreTimeUtils } from '@core/services/utils/time';
import { allPromises } from '@core/utils/promises';
import { SITE_TIME_TOLERANCE } from '@core/utils/site-clock';
import { CoreCourse } from '../services/course';
import type { ActivityDownloadHandler } from '../services/module-prefetch/handler';
import type { CourseModuleRecord } from '../services/types';
import { CoreCourseModulePrefetchHandlerBase } from './module-prefetch-handler';

/** Base for types that are a set of files. */
export class CoreCourseResourcePrefetchHandlerBase
    extends CoreCourseModulePrefetchHandlerBase
    implements ActivityDownloadHandler
{
    async download(module: CourseModuleRecord, courseId: number, dirPath?: string): Promise<void> {
        return this.downloadOrPrefetch(module, courseId, false, dirPath);
    }

    async prefetch(module: CourseModuleRecord, courseId: number, _single?: boolean, dirPath?: string): Promise<void> {
        return this.downloadOrPrefetch(module, courseId, true, dirPath);
    }

    /**
     * A second call joins the download that is under way.
     *
     * @param prefetch Whether the files may wait in the queue, instead of being downloaded at once.
     * @param dirPath Folder inside the site's pool where the files keep their relative paths, as pages in a frame need it.
     */
    async downloadOrPrefetch(
        module: CourseModuleRecord,
        courseId: number,
        prefetch?: boolean,
        dirPath?: string,
    ): Promise<void> {
        if (!CoreNetwork.isOnline()) {
            throw new CoreNetworkError();
        }

        const siteId = CoreSites.getCurrentSiteId();
        if (this.isDownloading(module.id, siteId)) {
            return this.getOngoingDownload(module.id, siteId);
        }

        return this.addOngoingDownload(
            module.id,
            this.performDownloadOrPrefetch(siteId, module, courseId, !!prefetch, dirPath),
            siteId,
        );
    }

    override async getFiles(
        module: CourseModuleRecord,
        courseId: number,
        _single?: boolean,
    ): Promise<RemoteFileInfo[]> {
        await this.loadContents(module, courseId);

        return super.getFiles(module, courseId);
    }

    /** Also has files of unknown version downloaded again. */
    override async invalidateContent(moduleId: number, courseId: number): Promise<void> {
        await Promise.all([
            super.invalidateContent(moduleId, courseId),
            CoreFilepool.invalidateFilesByComponent(CoreSites.getCurrentSiteId(), this.component, moduleId),
        ]);
    }

    async loadContents(module: CourseModuleRecord, courseId: number, ignoreCache?: boolean): Promise<void> {
        await CoreCourse.loadModuleContents(module, courseId, undefined, false, ignoreCache);
    }

    protected async performDownloadOrPrefetch(
        siteId: string,
        module: CourseModuleRecord,
        courseId: number,
        prefetch: boolean,
        dirPath?: string,
    ): Promise<void> {
        const startTime = CoreTimeUtils.timestamp();
        const introFiles = await this.readBeforeFiles(siteId, module, courseId);
        const contentFiles = this.getContentDownloadableFiles(module);
        const downloadPackage = (files: RemoteFileInfo[]): Promise<void> =>
            CoreFilepool.downloadOrPrefetchPackage(
                siteId,
                files,
                prefetch,
                this.component,
                module.id,
                undefined,
                dirPath,
            );

        await allPromises([
            ...(dirPath
                ? [
                      CoreFilepool.downloadOrPrefetchFiles(
                          siteId,
                          introFiles,
                          prefetch,
                          false,
                          this.component,
                          module.id,
                      ),
                      downloadPackage(contentFiles),
                  ]
                : [downloadPackage([...introFiles, ...contentFiles])]),
            CoreFilterHelper.getFilters('module', module.id, { courseId }, siteId),
        ]);
        // A file that was replaced after the site had told of it is news, also in the same second.
        const readTime = (module.readTime ?? startTime) - SITE_TIME_TOLERANCE;
        await CoreFilepool.updatePackageDownloadTime(siteId, this.component, module.id, readTime);
    }

    /** Resolves with the files of the description. The pool of files looks after the status only once it has the files. */
    private async readBeforeFiles(
        siteId: string,
        module: CourseModuleRecord,
        courseId: number,
    ): Promise<RemoteFileInfo[]> {
        try {
            const [introFiles] = await Promise.all([
                this.getIntroFiles(module, courseId, true),
                this.loadContents(module, courseId, true),
                this.readForLinks(module, siteId),
            ]);

            return introFiles;
        } catch (error) {
            // Left by a download that the end of the app cut short.
            if (
                (await CoreFilepool.getPackageStatus(siteId, this.component, module.id)) === CoreConstants.DOWNLOADING
            ) {
                await CoreFilepool.setPackagePreviousStatus(siteId, this.component, module.id);
            }

            throw error;
        }
    }
}
