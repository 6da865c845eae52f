import { ReadingStrategy } from '@core/classes/site/types';
import { CoreFilepool } from '@core/services/filepool';
import type { RemoteFileInfo } from '@core/services/file-helper';
import { CorePluginFileDelegate, type DownloadSizeInfo } from '@core/services/plugin-file-delegate';
import { CoreSites } from '@core/services/sites';
import { ignoreErrors } from '@core/utils/promises';
import { CoreCourse } from '../services/course';
import type { CourseModuleRecord } from '../services/types';
import type { CoreCourseActivityServiceBase } from './activity-service';

/** What an activity's own record tells of its description. */
export interface ActivityIntro {
    intro?: string;
    introfiles?: RemoteFileInfo[];
}

/**
 * What all download handlers share. Extend `CoreCourseResourcePrefetchHandlerBase` for types that are a set of files, and
 * `CoreCourseActivityPrefetchHandlerBase` for those that have data of their own.
 */
export class CoreCourseModulePrefetchHandlerBase {
    name = 'CoreCourseModulePrefetchHandler';
    modName = 'default';
    component = 'core_module';
    updatesNames = /^.*files$/;

    /** Downloads under way, by site and by `getUniqueId`. */
    protected downloadPromises: Record<string, Record<string, Promise<unknown>>> = {};

    /** The type's service. It forgets what is stored, and knows the files of the activity's description. */
    protected loadService?(): Promise<CoreCourseActivityServiceBase>;

    async isEnabled(): Promise<boolean> {
        return true;
    }

    /** Lets others join the download until it ends. */
    async addOngoingDownload<Result>(
        id: number,
        promise: Promise<Result>,
        siteId = CoreSites.getCurrentSiteId(),
    ): Promise<Result> {
        const uniqueId = this.getUniqueId(id);
        const downloads = (this.downloadPromises[siteId] ??= {});
        downloads[uniqueId] = promise;

        try {
            return await promise;
        } finally {
            delete downloads[uniqueId];
        }
    }

    /** Resolves with nothing when there is none. */
    async getOngoingDownload<Result>(id: number, siteId = CoreSites.getCurrentSiteId()): Promise<Result | undefined> {
        return this.downloadPromises[siteId]?.[this.getUniqueId(id)] as Promise<Result> | undefined;
    }

    isDownloading(id: number, siteId = CoreSites.getCurrentSiteId()): boolean {
        return this.getUniqueId(id) in (this.downloadPromises[siteId] ?? {});
    }

    /** @param id Unique within the component. */
    getUniqueId(id: number): string {
        return `${this.component}#${id}`;
    }

    async getDownloadSize(module: CourseModuleRecord, courseId: number, _single?: boolean): Promise<DownloadSizeInfo> {
        try {
            return await CorePluginFileDelegate.getFilesDownloadSize(await this.getFiles(module, courseId));
        } catch {
            return { size: -1, total: false };
        }
    }

    async getDownloadedSize(module: CourseModuleRecord, _courseId: number): Promise<number> {
        return CoreFilepool.getFilesSizeByComponent(CoreSites.getCurrentSiteId(), this.component, module.id);
    }

    async getFiles(module: CourseModuleRecord, courseId: number, _single?: boolean): Promise<RemoteFileInfo[]> {
        return [...(await this.getIntroFiles(module, courseId)), ...this.getContentDownloadableFiles(module)];
    }

    /** The files in the activity's description. */
    async getIntroFiles(
        module: CourseModuleRecord,
        courseId: number,
        ignoreCache?: boolean,
    ): Promise<RemoteFileInfo[]> {
        const service = await this.loadService?.();
        const readingStrategy = ignoreCache ? ReadingStrategy.PREFER_NETWORK : undefined;
        // Older sites don't have it.
        const activity = await ignoreErrors(service?.getActivity(courseId, module.id, { readingStrategy }));

        return this.getIntroFilesFromInstance(module, activity);
    }

    /** @param instance The activity's own record. */
    getIntroFilesFromInstance(module: CourseModuleRecord, instance?: ActivityIntro): RemoteFileInfo[] {
        if (instance?.introfiles) {
            return instance.introfiles;
        }

        return CoreFilepool.extractDownloadableFilesFromHtmlAsFakeFileObjects(
            instance?.intro || module.description || '',
        );
    }

    getContentDownloadableFiles(module: CourseModuleRecord): RemoteFileInfo[] {
        return (module.contents ?? []).filter(({ type, fileurl }) => type === 'file' && !!fileurl);
    }

    /** Links name an activity by its module's id or by its own. Both are stored, so that they also work without a connection. */
    protected async readForLinks({ id, instance, modname }: CourseModuleRecord, siteId: string): Promise<void> {
        await Promise.all([
            CoreCourse.getModuleBasicInfo(id, { siteId }),
            // Nothing else needs it.
            instance && ignoreErrors(CoreCourse.getModuleBasicInfoByInstance(instance, modname, { siteId })),
        ]);
    }

    async invalidateContent(moduleId: number, courseId: number): Promise<void> {
        const service = await this.loadService?.();

        await (service ? service.invalidateContent(moduleId, courseId) : CoreCourse.invalidateModule(moduleId));
    }

    async invalidateModule(_module: CourseModuleRecord, courseId: number): Promise<void> {
        const service = await this.loadService?.();
        await service?.invalidateActivities(courseId);
    }
}
