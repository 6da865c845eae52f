import { Injectable } from '@angular/core';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreConstants } from '@core/constants';
import { CoreCourseActivityPrefetchHandlerBase } from '@core/features/course/classes/activity-prefetch-handler';
import type { CourseModuleRecord } from '@core/features/course/services/types';
import type { RemoteFileInfo } from '@core/services/file-helper';
import { CoreFilepool } from '@core/services/filepool';
import { CoreGroups } from '@core/services/groups';
import { CorePluginFileDelegate, type DownloadSizeInfo } from '@core/services/plugin-file-delegate';
import { CoreSites } from '@core/services/sites';
import { makeSingleton } from '@core/singletons/singletons';
import { allPromises, ignoreErrors } from '@core/utils/promises';
import { SITE_TIME_TOLERANCE } from '@core/utils/site-clock';
import { WIKI_COMPONENT } from '../../component';
import type { AddonModWikiProvider } from '../wiki';

/** Makes wikis available without a connection. Pages that haven't changed since the last time stay as they are. */
@Injectable({ providedIn: 'root' })
export class AddonModWikiPrefetchHandlerService extends CoreCourseActivityPrefetchHandlerBase {
    override name = 'AddonModWiki';
    override modName = 'wiki';
    override component = WIKI_COMPONENT;
    override updatesNames = /^.*files$|^pages$/;

    override async getFiles(module: CourseModuleRecord, courseId: number): Promise<RemoteFileInfo[]> {
        const service = await this.loadService();

        return ignoreErrors(this.readFiles(service, module, courseId), []);
    }

    override async getDownloadSize(module: CourseModuleRecord, courseId: number): Promise<DownloadSizeInfo> {
        const service = await this.loadService();
        const readPages = async (): Promise<{ contentsize?: number }[]> => {
            const wiki = await service.getWiki(courseId, module.id);

            return service.getWikiPageList(wiki, { readingStrategy: ReadingStrategy.ONLY_NETWORK });
        };
        const [files, pages] = await Promise.all([
            this.getFiles(module, courseId).then(list => CorePluginFileDelegate.getFilesDownloadSize(list)),
            ignoreErrors(readPages(), []),
        ]);

        return { ...files, size: pages.reduce((sum, { contentsize = 0 }) => sum + contentsize, files.size) };
    }

    override async prefetch(module: CourseModuleRecord, courseId: number): Promise<void> {
        const siteId = CoreSites.getCurrentSiteId();
        // The download itself changes it.
        const since = await this.getLastDownload(module.id, siteId);

        return this.prefetchPackage(module, courseId, () => this.prefetchWiki(module, courseId, since, siteId), siteId);
    }

    async sync(module: CourseModuleRecord, _courseId: number, siteId?: string): Promise<unknown> {
        const { AddonModWikiSync } = await import('../wiki-sync');

        return AddonModWikiSync.syncWiki(module.instance ?? 0, module.id, siteId);
    }

    protected async prefetchWiki(
        module: CourseModuleRecord,
        courseId: number,
        since: number,
        siteId: string,
    ): Promise<void> {
        const service = await this.loadService();
        const { CoreUser } = await import('@core/features/user/services/user');
        const options = { cmId: module.id, readingStrategy: ReadingStrategy.ONLY_NETWORK, siteId };
        const wiki = await service.getWiki(courseId, module.id, options);
        const pages = await service.getWikiPageList(wiki, options);
        const subwikis = await service.getSubwikis(wiki.id, { cmId: module.id, siteId });

        await allPromises([
            ...pages
                .filter(({ timemodified }) => timemodified > since - SITE_TIME_TOLERANCE)
                .map(({ id }) => service.getPageContents(id, options)),
            CoreGroups.getActivityGroupInfo(module.id, false, undefined, siteId),
            // They name the parts of a wiki in which everybody writes alone.
            CoreUser.prefetchProfiles(
                subwikis.map(({ userid }) => userid),
                courseId,
                siteId,
            ),
            this.readFiles(service, module, courseId, options).then(files =>
                CoreFilepool.addFilesToQueue(siteId, files, this.component, module.id),
            ),
        ]);
    }

    protected override async loadService(): Promise<AddonModWikiProvider> {
        return (await import('../wiki')).AddonModWiki;
    }

    private async readFiles(
        service: AddonModWikiProvider,
        module: CourseModuleRecord,
        courseId: number,
        options: { readingStrategy?: ReadingStrategy; siteId?: string } = {},
    ): Promise<RemoteFileInfo[]> {
        const wiki = await service.getWiki(courseId, module.id, options);

        return [...this.getIntroFilesFromInstance(module, wiki), ...(await service.getWikiFileList(wiki, options))];
    }

    /** 0 where the pages of that time were deleted. */
    private async getLastDownload(moduleId: number, siteId: string): Promise<number> {
        const data = await ignoreErrors(CoreFilepool.getPackageData(siteId, this.component, moduleId));
        const isThere = data?.status === CoreConstants.DOWNLOADED || data?.status === CoreConstants.OUTDATED;

        return isThere ? (data.downloadTime ?? 0) : 0;
    }
}

export const AddonModWikiPrefetchHandler = makeSingleton(AddonModWikiPrefetchHandlerService);
