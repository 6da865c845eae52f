/*
 * Decides whether a push notification is about a quiz and where a click on it leads. A link to a
 * review goes through the review link handler, so that notifications and ordinary links open
 * reviews in the same way. Anything else opens the quiz's module in its course.
 */
import { Injectable } from '@angular/core';
import type { PushClickHandler, PushNotificationData } from '@core/features/pushnotifications/services/push-delegate';
import { CoreUrlUtils } from '@core/services/utils/url';
import { QUIZ_NOTIFICATIONS } from '@core/site-protocol/quiz';
import { makeSingleton } from '@core/singletons/singletons';
import { isTrueOrOne } from '@core/utils/values';
import { AddonModQuizReviewLinkHandler } from './review-link';

const NAMES: readonly string[] = Object.values(QUIZ_NOTIFICATIONS);

/** Opens the attempt that a notification is about, or its quiz while it can't be reviewed. */
@Injectable({ providedIn: 'root' })
export class AddonModQuizPushClickHandlerService implements PushClickHandler {
    readonly name = 'AddonModQuizPushClickHandler';
    readonly priority = 200;
    readonly featureName = 'CoreCourseModuleDelegate_AddonModQuiz';

    async handles({ notif, orvelacomponent, name = '' }: PushNotificationData): Promise<boolean> {
        return isTrueOrOne(notif) && orvelacomponent === 'mod_quiz' && NAMES.includes(name);
    }

    async handleClick({ contexturl = '', customdata, courseid, site }: PushNotificationData): Promise<void> {
        const params = CoreUrlUtils.extractUrlParams(contexturl);

        // The pattern has no `g` flag, so `test` keeps no position from one click to the next.
        if (AddonModQuizReviewLinkHandler.pattern.test(contexturl)) {
            // `getActions` reads only `params` and returns exactly one action, so the empty list
            // of sites doesn't matter.
            const [{ action }] = AddonModQuizReviewLinkHandler.getActions([], contexturl, params);

            await action(site);

            return;
        }

        const { CoreCourseHelper } = await import('@core/features/course/services/course-helper');

        // The notification's own `cmid` wins over the link's, and `id` comes last: with only
        // `id=50` in the link, module 50 opens. A course that is absent or 0 becomes `undefined`.
        await CoreCourseHelper.navigateToModule(Number(customdata?.['cmid'] ?? params.cmid ?? params.id), {
            courseId: Number(courseid) || undefined,
            siteId: site,
        });
    }
}

export const AddonModQuizPushClickHandler = makeSingleton(AddonModQuizPushClickHandlerService);
