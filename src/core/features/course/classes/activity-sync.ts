import type { OutboxItem, SyncResult } from '@core/classes/outbox/outbox';
import { CoreOutboxSyncProvider } from '@core/classes/outbox/outbox-sync';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreSites } from '@core/services/sites';
import { CoreSync } from '@core/services/sync';
import { CoreEvents } from '@core/singletons/events';
import { CorePath } from '@core/singletons/path';
import { ignoreErrors } from '@core/utils/promises';
import { SITE_TIME_TOLERANCE } from '@core/utils/site-clock';
import { CoreCourse } from '../services/course';
import { CoreCourseModulePrefetchDelegate } from '../services/module-prefetch-delegate';
import type { ActivityDownloadHandler } from '../services/module-prefetch/handler';
import type { CheckUpdatesAnswer } from '../services/module-prefetch/update-checks';
import type { CourseModuleRecord } from '../services/types';
import type { WorkOfScreen } from './main-activity-component';

/** What has changed of an activity on the site since a time in milliseconds, such as "answers". Older sites can't tell. */
export async function getUpdatesSince(
    courseId: number,
    moduleId: number,
    time: number,
    siteId: string,
): Promise<string[]> {
    const site = await CoreSites.getSite(siteId);
    if (!site.wsAvailable('core_course_check_updates')) {
        return [];
    }

    const { instances } = await site.read<CheckUpdatesAnswer>(
        'core_course_check_updates',
        { courseid: courseId, tocheck: [{ contextlevel: 'module', id: moduleId, since: Math.floor(time / 1000) }] },
        { getFromCache: false, saveToCache: false, emergencyCache: false },
    );

    return instances.flatMap(({ updates }) => updates.map(({ name }) => name));
}

/** Base of the services that send what the user did in activities without a connection. */
export class CoreCourseActivitySyncBaseProvider<
    Result extends SyncResult = SyncResult,
> extends CoreOutboxSyncProvider<Result> {
    /** What the user does in an activity, for its screen. */
    getOwnWork({ instance = 0 }: CourseModuleRecord): WorkOfScreen<Result> {
        return { service: this, syncId: instance };
    }

    /**
     * Downloads an activity again after the user's own work changed it on the site, so that the device shows the work.
     * New files of a teacher are left for the user to download.
     *
     * @param regex The kinds of update that are left to the user.
     * @returns Whether it was downloaded.
     */
    async prefetchAfterUpdate(
        prefetchHandler: Pick<ActivityDownloadHandler, 'download'>,
        module: CourseModuleRecord,
        courseId: number,
        regex = /^.*files$/,
        siteId = CoreSites.getCurrentSiteId(),
    ): Promise<boolean> {
        // Handlers download for the account in use only.
        if (siteId !== CoreSites.getCurrentSiteId()) {
            return false;
        }

        const handler = CoreCourseModulePrefetchDelegate.getPrefetchHandlerFor(module.modname);
        if (handler?.isDownloading?.(module.id, siteId)) {
            // It may have read the activity before the work came.
            const tryAgain = (): Promise<boolean> =>
                this.prefetchAfterUpdate(prefetchHandler, module, courseId, regex, siteId);
            void ignoreErrors(ignoreErrors(handler.getOngoingDownload?.(module.id, siteId)).then(tryAgain));

            return false;
        }

        const answer = await CoreCourseModulePrefetchDelegate.getModuleUpdates(module, courseId, true, siteId);
        const isLeftToUser = (name: string): boolean => name.search(regex) >= 0;
        if (!answer?.updates || answer.updates.some(({ name }) => isLeftToUser(name))) {
            return false;
        }
        if (!answer.updates.length) {
            const { downloadTime = 0 } = await CoreCourseModulePrefetchDelegate.getModuleStatusAndDownloadTime(
                module,
                courseId,
            );
            const since = (downloadTime - SITE_TIME_TOLERANCE) * 1000;
            const names = await getUpdatesSince(courseId, module.id, since, siteId);
            if (names.every(isLeftToUser)) {
                return false;
            }
        }

        await prefetchHandler.download(module, courseId);

        return true;
    }

    /** The same after work was sent, for activities that are known by their instance. */
    protected async updateDownload(instanceId: number, siteId: string): Promise<void> {
        const modName = this.componentTranslatableString;
        const handler = CoreCourseModulePrefetchDelegate.getPrefetchHandlerFor(modName);
        const options = { readingStrategy: ReadingStrategy.PREFER_CACHE, siteId };
        const info = await CoreCourse.getModuleBasicInfoByInstance(instanceId, modName, options);

        if (handler) {
            const module = info as unknown as CourseModuleRecord;
            await this.prefetchAfterUpdate(handler, module, info.course, undefined, siteId);
        }
    }

    private async renewCompletion(instanceId: number, syncId: string | number, siteId: string): Promise<void> {
        const options = { readingStrategy: ReadingStrategy.PREFER_CACHE, siteId };
        const modName = this.componentTranslatableString;
        const { id, course } = await CoreCourse.getModuleBasicInfoByInstance(instanceId, modName, options);

        await CoreCourse.invalidateModule(id, siteId);
        // While the activity is in use, it may send something every few seconds.
        if (!CoreSync.isBlocked(this.blockedComponent ?? this.component, syncId, siteId)) {
            void ignoreErrors(CoreCourse.renewCompletion(id, course, siteId));
        }
    }

    /** Below the page of the activity, which is asked for at the site: a deleted one has none. */
    protected override async getPage({ instanceId, page }: OutboxItem, siteId: string): Promise<string | undefined> {
        if (!instanceId) {
            return undefined;
        }

        const modName = this.componentTranslatableString;
        const { id, course } = await CoreCourse.getModuleBasicInfoByInstance(instanceId, modName, {
            readingStrategy: ReadingStrategy.PREFER_NETWORK,
            siteId,
        });

        return CorePath.concatenatePaths(`mod_${modName}/${course}/${id}`, page ?? '');
    }

    /** When the activity opens, closes or is due, as its course tells. */
    protected override async getEnds({ courseId, instanceId }: OutboxItem, siteId: string): Promise<number[]> {
        const sections = courseId
            ? await CoreCourse.getSections(courseId, false, true, { omitExpires: true }, siteId)
            : [];
        const activity = CoreCourse.getSectionsModules(sections).find(
            ({ instance, modname }) => instance === instanceId && modname === this.componentTranslatableString,
        );

        return (activity?.dates ?? []).map(({ timestamp }) => timestamp);
    }

    /** What was sent may have completed the activity. Pages of its course read that anew, at once when they are open. */
    protected override async afterSync({ courseId, instanceId, syncId }: OutboxItem, siteId: string): Promise<void> {
        if (!courseId) {
            return;
        }

        await ignoreErrors(CoreCourse.invalidateSections(courseId, siteId));
        if (instanceId) {
            await ignoreErrors(this.renewCompletion(instanceId, syncId, siteId));
        }
        if (siteId === CoreSites.getCurrentSiteId()) {
            CoreEvents.trigger(CoreEvents.COMPLETION_MODULE_VIEWED, { courseId });
        }
    }
}
