import { Injectable } from '@angular/core';
import { CoreCourseHelper } from '@core/features/course/services/course-helper';
import type { PushClickHandler, PushNotificationData } from '@core/features/pushnotifications/services/push-delegate';
import { CoreUrlUtils } from '@core/services/utils/url';
import { makeSingleton } from '@core/singletons/singletons';
import { isTrueOrOne } from '@core/utils/values';
import { AddonModFeedbackShowEntriesLinkHandler } from './links';

/** Opens the response that a notification is about, or the form that somebody has to fill in. */
@Injectable({ providedIn: 'root' })
export class AddonModFeedbackPushClickHandlerService implements PushClickHandler {
    readonly name = 'AddonModFeedbackPushClickHandler';
    readonly priority = 200;
    readonly featureName = 'CoreCourseModuleDelegate_AddonModFeedback';

    async handles({ notif, orvelacomponent, contexturl }: PushNotificationData): Promise<boolean> {
        return isTrueOrOne(notif) && orvelacomponent === 'mod_feedback' && !!contexturl;
    }

    async handleClick({ contexturl, courseid, site }: PushNotificationData): Promise<void> {
        const url = String(contexturl);
        const params = CoreUrlUtils.extractUrlParams(url);

        if (AddonModFeedbackShowEntriesLinkHandler.pattern?.test(url)) {
            await AddonModFeedbackShowEntriesLinkHandler.getActions([], url, params)[0].action(site);
        } else {
            await CoreCourseHelper.navigateToModule(Number(params.id), {
                courseId: Number(courseid) || undefined,
                siteId: site,
            });
        }
    }
}

export const AddonModFeedbackPushClickHandler = makeSingleton(AddonModFeedbackPushClickHandlerService);
