import { Injectable } from '@angular/core';
import type { CronHandler } from '@core/services/cron';
import { makeSingleton } from '@core/singletons/singletons';

/** Sends what the user did in courses without a connection. */
@Injectable({ providedIn: 'root' })
export class CoreCourseSyncCronHandlerService implements CronHandler {
    name = 'CoreCourseSyncCronHandler';

    async execute(siteId?: string, force?: boolean): Promise<void> {
        const { CoreCourseSync } = await import('../sync');
        await CoreCourseSync.syncAllCourses(siteId, force);
    }

    getInterval(): number {
        return 300_000;
    }
}

export const CoreCourseSyncCronHandler = makeSingleton(CoreCourseSyncCronHandlerService);
