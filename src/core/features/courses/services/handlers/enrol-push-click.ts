/*
 * Picks out the notifications that enrolment plugins send about a course and opens that course
 * with fresh data.
 */
import { Injectable } from '@angular/core';
import type { PushClickHandler, PushNotificationData } from '@core/features/pushnotifications/services/push-delegate';
import { makeSingleton } from '@core/singletons/singletons';
import { isTrueOrOne } from '@core/utils/values';
import { openCourseAfterChange } from './open-course';

/** Opens the course of a notification about an enrolment: a welcome, or an end that comes close. */
@Injectable({ providedIn: 'root' })
export class CoreCoursesEnrolPushClickHandlerService implements PushClickHandler {
    readonly name = 'CoreCoursesEnrolPushClickHandler';
    readonly priority = 200;

    /**
     * The component has to start with enrol_, as in enrol_self. The course id can be text or a
     * number; a missing one becomes NaN, which is not above 0, so it is refused.
     */
    async handles({ notif, orvelacomponent, courseid }: PushNotificationData): Promise<boolean> {
        return isTrueOrOne(notif) && !!orvelacomponent?.startsWith('enrol_') && Number(courseid) > 0;
    }

    /**
     * Converts the id without checking it, relying on the test above.
     */
    handleClick({ courseid, site }: PushNotificationData): Promise<void> {
        return openCourseAfterChange(Number(courseid), site);
    }
}

export const CoreCoursesEnrolPushClickHandler = makeSingleton(CoreCoursesEnrolPushClickHandlerService);
