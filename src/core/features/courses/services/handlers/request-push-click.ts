/*
 * Answers taps on two kinds of push notification about course requests. `handles` accepts a push
 * by its flag, component and name, and `handleClick` then branches on the name alone: a new
 * request opens `course/pending.php` in the browser, logged in, while an approval is passed to
 * `openCourseAfterChange`.
 */
import { Injectable } from '@angular/core';
import type { PushClickHandler, PushNotificationData } from '@core/features/pushnotifications/services/push-delegate';
import { CoreSites } from '@core/services/sites';
import { CorePath } from '@core/singletons/path';
import { makeSingleton } from '@core/singletons/singletons';
import { isTrueOrOne } from '@core/utils/values';
import { openCourseAfterChange } from './open-course';

/** Opens notifications about courses that somebody asked the site for. */
@Injectable({ providedIn: 'root' })
export class CoreCoursesRequestPushClickHandlerService implements PushClickHandler {
    readonly name = 'CoreCoursesRequestPushClickHandler';
    readonly priority = 200;

    /** A refusal has nothing to open but its own text. */
    async handles({ notif, orvelacomponent, name }: PushNotificationData): Promise<boolean> {
        return (
            isTrueOrOne(notif) &&
            orvelacomponent === 'orvela' &&
            (name === 'courserequested' || name === 'courserequestapproved')
        );
    }

    /**
     * Whatever is not `courserequested` is treated as an approval here, so a further name accepted
     * by `handles` would need its own branch.
     */
    async handleClick({ name, courseid, site: siteId }: PushNotificationData): Promise<void> {
        if (name === 'courserequested') {
            // The app has no screen for it.
            const site = await CoreSites.getSite(siteId);
            await site.openInBrowserWithAutoLogin(CorePath.concatenatePaths(site.getURL(), 'course/pending.php'));

            return;
        }

        await openCourseAfterChange(Number(courseid), siteId);
    }
}

export const CoreCoursesRequestPushClickHandler = makeSingleton(CoreCoursesRequestPushClickHandlerService);
