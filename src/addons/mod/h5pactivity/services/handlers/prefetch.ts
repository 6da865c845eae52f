/*
 * Downloads an activity for one site, whose id is handed down through all steps. The record is
 * read first, because the package, the answers and the intro files depend on it; these three then
 * run side by side, and if one fails the whole download fails. The answers are read through the
 * activity service, so that its fallbacks can later find them under the same cache keys.
 */
import { Injectable } from '@angular/core';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreCourseActivityPrefetchHandlerBase } from '@core/features/course/classes/activity-prefetch-handler';
import type { CourseModuleRecord } from '@core/features/course/services/types';
import { CoreUser } from '@core/features/user/services/user';
import type { RemoteFileInfo } from '@core/services/file-helper';
import { CoreFilepool } from '@core/services/filepool';
import { CoreSites } from '@core/services/sites';
import { makeSingleton } from '@core/singletons/singletons';
import { isTrueOrOne } from '@core/utils/values';
import { H5PACTIVITY_COMPONENT } from '../../component';
import type { AddonModH5PActivityProvider } from '../h5pactivity';
import type { H5PActivityRecord } from '../types';

/** Makes H5P activities available without a connection: the package, the user's results, and where he has stopped. */
@Injectable({ providedIn: 'root' })
export class AddonModH5PActivityPrefetchHandlerService extends CoreCourseActivityPrefetchHandlerBase {
    override name = 'AddonModH5PActivity';
    override modName = 'h5pactivity';
    override component = H5PACTIVITY_COMPONENT;
    /**
     * Each alternative has its own anchors: tracks and usertracks match as whole names, while for
     * files the ending is enough, as in introfiles.
     */
    override updatesNames = /^configuration$|^.*files$|^tracks$|^usertracks$/;

    async isDownloadable(): Promise<boolean> {
        const { CoreH5P } = await import('@core/features/h5p/services/h5p');

        return CoreH5P.canDownloadInSite(CoreSites.getRequiredCurrentSite());
    }

    override async getFiles(module: CourseModuleRecord, courseId: number): Promise<RemoteFileInfo[]> {
        const service = await this.loadService();
        const activity = await service.getActivity(courseId, module.id);

        // An activity without a package makes getDeployedFile throw, so no list is returned then,
        // not even one of the intro files.
        return [await service.getDeployedFile(activity), ...this.getIntroFilesFromInstance(module, activity)];
    }

    override prefetch(module: CourseModuleRecord, courseId: number): Promise<void> {
        return this.prefetchPackage(module, courseId, async siteId => {
            const service = await this.loadService();
            // A stored record could still name a package that has been replaced on the site since,
            // and everything below is built on this record.
            const readingStrategy = ReadingStrategy.ONLY_NETWORK;
            const activity = await service.getActivity(courseId, module.id, { readingStrategy, siteId });
            const introFiles = this.getIntroFilesFromInstance(module, activity);

            await Promise.all([
                this.prefetchMainFile(activity, siteId),
                this.prefetchAnswers(activity, siteId),
                CoreFilepool.addFilesToQueue(siteId, introFiles, this.component, module.id),
            ]);
        });
    }

    async sync(module: CourseModuleRecord, _courseId: number, siteId?: string): Promise<unknown> {
        const { AddonModH5PActivitySync } = await import('../h5pactivity-sync');

        return AddonModH5PActivitySync.syncItem(module.instance ?? 0, siteId);
    }

    protected override async loadService(): Promise<AddonModH5PActivityProvider> {
        return (await import('../h5pactivity')).AddonModH5PActivity;
    }

    /** Waits for it: without its package the activity isn't there. */
    private async prefetchMainFile(activity: H5PActivityRecord, siteId: string): Promise<void> {
        const [service, { downloadPackage }] = await Promise.all([this.loadService(), import('../download-package')]);
        // With ignoreCache, a record that names no deployed file doesn't get one from an older
        // answer.
        const file = await service.getDeployedFile(activity, { ignoreCache: true, siteId });

        await downloadPackage(activity, file, siteId);
    }

    private async prefetchAnswers(activity: H5PActivityRecord, siteId: string): Promise<void> {
        const { id, coursemodule: cmId, course } = activity;
        const [service, { CoreXAPI }, site] = await Promise.all([
            this.loadService(),
            import('@core/features/xapi/services/xapi'),
            CoreSites.getSite(siteId),
        ]);
        const options = { cmId, readingStrategy: ReadingStrategy.ONLY_NETWORK, siteId };
        const access = await service.getAccessInformation(id, options);

        if (service.isSaveStateEnabled(activity, access)) {
            const stored = { appComponent: this.component, appComponentId: cmId, ...options };
            // getState would prefer a state that still waits on the device to be sent. Here the
            // one that the site has is asked for.
            await CoreXAPI.getStateFromServer(service.getStateKey(activity), stored, siteId);
        }
        if (!isTrueOrOne(activity.enabletracking)) {
            return;
        }
        // Whoever can't review gets his own attempts with their results. A reviewer gets the pages
        // of all participants instead, without the results of single attempts; getUserAttempts
        // searches those pages when there is no connection. If the site doesn't offer them,
        // nothing more is fetched for him.
        if (!access.canreviewattempts) {
            await service.getAllAttemptsResults(id, options);
        } else if (service.canGetUsersAttemptsInSite(site)) {
            const users = await service.getAllUsersAttempts(id, options);
            await CoreUser.prefetchProfiles(
                users.map(({ userid }) => userid),
                course,
                siteId,
            );
        }
    }
}

export const AddonModH5PActivityPrefetchHandler = makeSingleton(AddonModH5PActivityPrefetchHandlerService);
