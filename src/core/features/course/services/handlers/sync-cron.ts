import { Injectable } from '@angular/core';
import type { CronHandler } from '@core/services/cron';
import { makeSingleton } from '@core/singletons/singletons';
import { CoreCourseSync } from '../sync';

/** Sends what the user did in courses without a connection. */
@Injectable({ providedIn: 'root' })
export class CoreCourseSyncCronHandlerService implements CronHandler {
    name = 'CoreCourseSyncCronHandler';

    execute(siteId?: string, force?: boolean): Promise<void> {
        return CoreCourseSync.syncAllCourses(siteId, force);
    }

    getInterval(): number {
        return CoreCourseSync.syncInterval;
    }
}

export const CoreCourseSyncCronHandler = makeSingleton(CoreCourseSyncCronHandlerService);
