import { Injectable } from '@angular/core';
import { CoreCronDelegateService, type CronHandler } from '@core/services/cron';
import { CoreSites } from '@core/services/sites';
import { makeSingleton } from '@core/singletons/singletons';
import { ignoreErrors } from '@core/utils/promises';
import { CoreCourseLogHelper } from '../log-helper';

/** Keeps the user shown as online while the app is open, and sends the stored view reports. */
@Injectable({ providedIn: 'root' })
export class CoreCourseLogCronHandlerService implements CronHandler {
    name = 'CoreCourseLogCronHandler';

    /** Without a site id, for the account in use. */
    async execute(siteId?: string): Promise<void> {
        const site = siteId ? await CoreSites.getSite(siteId) : CoreSites.getCurrentSite();
        if (!site) {
            return;
        }

        // Not through the course service: nobody has opened a course.
        await site.write('core_course_view_course', { courseid: site.getSiteHomeId() });
        await ignoreErrors(CoreCourseLogHelper.syncSite(site.getId(), true));
    }

    getInterval(): number {
        return CoreCronDelegateService.MIN_INTERVAL;
    }

    isSync(): boolean {
        return false;
    }
}

export const CoreCourseLogCronHandler = makeSingleton(CoreCourseLogCronHandlerService);
