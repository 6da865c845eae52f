/*
 * Answers a tap on a push notification about a graded essay by going to the lesson's module.
 * `handles` picks the notifications by three of their fields, and `handleClick` then takes the
 * module from the link in the notification and the course and site from its data.
 */
import { Injectable } from '@angular/core';
import type { PushClickHandler, PushNotificationData } from '@core/features/pushnotifications/services/push-delegate';
import { CoreUrlUtils } from '@core/services/utils/url';
import { LESSON_GRADED_ESSAY } from '@core/site-protocol/lesson';
import { makeSingleton } from '@core/singletons/singletons';
import { isTrueOrOne } from '@core/utils/values';

/** Opens the lesson whose essay a teacher has graded. */
@Injectable({ providedIn: 'root' })
export class AddonModLessonPushClickHandlerService implements PushClickHandler {
    readonly name = 'AddonModLessonPushClickHandler';
    readonly priority = 200;
    readonly featureName = 'CoreCourseModuleDelegate_AddonModLesson';

    async handles({ notif, orvelacomponent, name }: PushNotificationData): Promise<boolean> {
        return isTrueOrOne(notif) && orvelacomponent === 'mod_lesson' && name === LESSON_GRADED_ESSAY;
    }

    async handleClick({ contexturl = '', courseid, site }: PushNotificationData): Promise<void> {
        const { CoreCourseHelper } = await import('@core/features/course/services/course-helper');

        // The link's `id` is that of the course module. A course id that is missing or 0 becomes
        // `undefined`, so that no `NaN` is passed on.
        await CoreCourseHelper.navigateToModule(Number(CoreUrlUtils.extractUrlParams(contexturl).id), {
            courseId: Number(courseid) || undefined,
            siteId: site,
        });
    }
}

export const AddonModLessonPushClickHandler = makeSingleton(AddonModLessonPushClickHandlerService);
