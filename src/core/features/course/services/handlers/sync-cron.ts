/*
 * Hands each sync run over to the course sync service, passing on the site and the `force` flag
 * unchanged.
 */
import { Injectable } from '@angular/core';
import { CoreSyncCronHandlerBase } from '@core/classes/sync-cron-handler';
import { makeSingleton } from '@core/singletons/singletons';

/** Sends what the user did in courses without a connection. */
@Injectable({ providedIn: 'root' })
export class CoreCourseSyncCronHandlerService extends CoreSyncCronHandlerBase {
    readonly name = 'CoreCourseSyncCronHandler';

    protected async sync(siteId?: string, force?: boolean): Promise<void> {
        // Imported here so that the service is loaded by the first run, not along with the
        // handler.
        const { CoreCourseSync } = await import('../sync');
        await CoreCourseSync.syncAllCourses(siteId, force);
    }
}

export const CoreCourseSyncCronHandler = makeSingleton(CoreCourseSyncCronHandlerService);
