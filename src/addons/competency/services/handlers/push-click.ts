/*
 * Answers the push delegate in two steps: `handles` claims a notification, and `handleClick`
 * navigates to its page. Both derive that page from the notification's address through `getPage`,
 * so nothing is kept between the two calls.
 */
import { Injectable } from '@angular/core';
import type { PushClickHandler, PushNotificationData } from '@core/features/pushnotifications/services/push-delegate';
import { CoreNavigator } from '@core/services/navigator';
import { CoreUrlUtils } from '@core/services/utils/url';
import { makeSingleton } from '@core/singletons/singletons';
import { COMPETENCY_NOTIFICATIONS } from '@core/site-protocol/competency';
import { isTrueOrOne } from '@core/utils/values';
import { getPathOfPage } from './site-pages';

/** Opens the plan or competency that somebody has commented on. */
@Injectable({ providedIn: 'root' })
export class AddonCompetencyPushClickHandlerService implements PushClickHandler {
    readonly name = 'AddonCompetencyPushClickHandler';
    readonly priority = 200;

    async handles(notification: PushNotificationData): Promise<boolean> {
        const { notif, orvelacomponent, name = '', site } = notification;

        if (!isTrueOrOne(notif) || orvelacomponent !== 'orvela' || !COMPETENCY_NOTIFICATIONS.includes(name)) {
            return false;
        }

        // Loaded after the cheap checks, so notifications of other kinds don't pull in the
        // competency service.
        const { AddonCompetency } = await import('../competency');

        // An address without a matching page is turned down first, which spares asking whether the
        // site has competencies disabled.
        return !!this.getPage(notification) && !(await AddonCompetency.allCompetenciesDisabled(site));
    }

    async handleClick(notification: PushNotificationData): Promise<void> {
        const page = this.getPage(notification);

        if (page) {
            await CoreNavigator.navigateToSitePath(page.path, { params: page.params, siteId: notification.site });
        }
    }

    private getPage(notification: PushNotificationData): ReturnType<typeof getPathOfPage> {
        // The field may be missing or not a string; both give no page, and `handles` then returns
        // false.
        const contexturl = notification['contexturl'];

        return typeof contexturl === 'string'
            ? getPathOfPage(contexturl, CoreUrlUtils.extractUrlParams(contexturl))
            : undefined;
    }
}

export const AddonCompetencyPushClickHandler = makeSingleton(AddonCompetencyPushClickHandlerService);
