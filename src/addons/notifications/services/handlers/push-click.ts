/*
 * Accepts pushes whose notif flag is true or 1, the same test the main menu handler uses before it
 * counts again. A click opens the page of a single notification on the push's own site and hands
 * over the whole push as a parameter.
 */
import { Injectable } from '@angular/core';
import type { PushClickHandler, PushNotificationData } from '@core/features/pushnotifications/services/push-delegate';
import { CoreNavigator } from '@core/services/navigator';
import { makeSingleton } from '@core/singletons/singletons';
import { isTrueOrOne } from '@core/utils/values';
import { NOTIFICATIONS_PAGE_NAME, SINGLE_PAGE_NAME } from '../../constants';

/** Opens the notifications that no other feature has a page for. */
@Injectable({ providedIn: 'root' })
export class AddonNotificationsPushClickHandlerService implements PushClickHandler {
    readonly name = 'AddonNotificationsPushClickHandler';
    readonly priority = 0;

    async handles({ notif }: PushNotificationData): Promise<boolean> {
        return isTrueOrOne(notif);
    }

    /**
     * Id 4 ends the path in "/4". A missing id, or 0, is replaced by the present time in
     * milliseconds, which keeps such paths apart as well.
     */
    async handleClick(notification: PushNotificationData): Promise<void> {
        // On the same path, the page of the one before would stay.
        const path = [NOTIFICATIONS_PAGE_NAME, SINGLE_PAGE_NAME, notification.id || Date.now()].join('/');

        await CoreNavigator.navigateToSitePath(path, {
            params: { notification },
            siteId: notification.site,
            preferCurrentTab: false,
        });
    }
}

export const AddonNotificationsPushClickHandler = makeSingleton(AddonNotificationsPushClickHandlerService);
