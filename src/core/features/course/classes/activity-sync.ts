import { CoreSyncBaseProvider } from '@core/classes/base-sync';
import { CoreSites } from '@core/services/sites';
import { CoreEvents } from '@core/singletons/events';
import { ignoreErrors } from '@core/utils/promises';
import { CoreCourse } from '../services/course';
import { CoreCourseModulePrefetchDelegate } from '../services/module-prefetch-delegate';
import type { ActivityDownloadHandler } from '../services/module-prefetch/handler';
import type { CourseModuleRecord } from '../services/types';

/** Base of the services that send what the user did in activities without a connection. */
export class CoreCourseActivitySyncBaseProvider<Result = void> extends CoreSyncBaseProvider<Result> {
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

        const answer = await CoreCourseModulePrefetchDelegate.getModuleUpdates(module, courseId, true, siteId);
        if (!answer?.updates?.length || answer.updates.some(({ name }) => name.search(regex) >= 0)) {
            return false;
        }

        await prefetchHandler.download(module, courseId);

        return true;
    }
    /** What was sent may have completed the activity. Pages of its course read that anew, at once when they are open. */
    protected async updateCompletion(courseId: number, siteId: string): Promise<void> {
        await ignoreErrors(CoreCourse.invalidateSections(courseId, siteId));
        if (siteId === CoreSites.getCurrentSiteId()) {
            CoreEvents.trigger(CoreEvents.COMPLETION_MODULE_VIEWED, { courseId });
        }
    }
}
