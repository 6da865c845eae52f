/*
 * Takes the course module's id from the address in a notification and opens that module. `handles`
 * accepts only notifications with such an id, and `handleClick` relies on that, since it doesn't
 * check the id again.
 */
import { Injectable } from '@angular/core';
import type { PushClickHandler, PushNotificationData } from '@core/features/pushnotifications/services/push-delegate';
import { CoreUrlUtils } from '@core/services/utils/url';
import { makeSingleton } from '@core/singletons/singletons';
import { ignoreErrors } from '@core/utils/promises';
import { isTrueOrOne } from '@core/utils/values';

/** Opens the assignment that a notification is about. */
@Injectable({ providedIn: 'root' })
export class AddonModAssignPushClickHandlerService implements PushClickHandler {
    readonly name = 'AddonModAssignPushClickHandler';
    readonly priority = 200;
    readonly featureName = 'CoreCourseModuleDelegate_AddonModAssign';

    async handles({ notif, orvelacomponent, contexturl }: PushNotificationData): Promise<boolean> {
        return isTrueOrOne(notif) && orvelacomponent === 'mod_assign' && !!getModuleId(contexturl);
    }

    async handleClick({ contexturl, courseid, site }: PushNotificationData): Promise<void> {
        const moduleId = getModuleId(contexturl);
        // The course id can arrive as text: '7' becomes 7, while a missing or unreadable one
        // becomes `undefined`.
        const courseId = Number(courseid) || undefined;

        // Marking the content as outdated needs the course and has to happen before the page opens
        // and reads it. If it fails or is left out, the module opens all the same.
        if (courseId) {
            const { AddonModAssign } = await import('../assign');

            // It tells of something new.
            await ignoreErrors(AddonModAssign.invalidateContent(moduleId, courseId, site));
        }

        const { CoreCourseHelper } = await import('@core/features/course/services/course-helper');

        await CoreCourseHelper.navigateToModule(moduleId, { courseId, siteId: site });
    }
}

export const AddonModAssignPushClickHandler = makeSingleton(AddonModAssignPushClickHandlerService);

/**
 * Gives 90 for an address with `id=90`, and 0 for a missing address or an id that isn't a number.
 */
const getModuleId = (url: unknown): number => Number(CoreUrlUtils.extractUrlParams(String(url ?? ''))['id']) || 0;
