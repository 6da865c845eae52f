/*
 * Prepares notification preferences for display and marks single notifications as read.
 * Preferences have to pass through formatPreferences first, because the filter by processor relies
 * on the lookup it adds. Marking goes through the notifications provider and then tells listeners
 * such as the main menu badge.
 */
import { Injectable } from '@angular/core';
import { AddonMessageOutputDelegate } from '@addons/messageoutput/services/messageoutput-delegate';
import type { PushNotificationData } from '@core/features/pushnotifications/services/push-delegate';
import { CoreSites } from '@core/services/sites';
import { CoreTimeUtils } from '@core/services/utils/time';
import { CoreEvents } from '@core/singletons/events';
import { makeSingleton } from '@core/singletons/singletons';
import { AddonNotifications, AddonNotificationsProvider } from './notifications';
import type { FormattedNotification, NotificationPreferences, NotificationsComponent } from './types';

/** What the screens of notifications share. */
@Injectable({ providedIn: 'root' })
export class AddonNotificationsHelperProvider {
    /** Completes the preferences in place. */
    formatPreferences(preferences: NotificationPreferences): NotificationPreferences {
        for (const processor of preferences.processors) {
            processor.supported = AddonMessageOutputDelegate.hasHandler(processor.name, true);
        }
        for (const notification of preferences.components.flatMap(({ notifications }) => notifications)) {
            // Turns the list into a lookup by name; of two processors with the same name the later
            // one stays.
            notification.processorsByName = Object.fromEntries(
                notification.processors.map(processor => [processor.name, processor]),
            );
        }

        return preferences;
    }

    /** The kinds of notifications that a way of delivery can be chosen for. */
    getProcessorComponents(processorName: string, components: NotificationsComponent[]): NotificationsComponent[] {
        // Works on copies of the components, so the given ones keep their full lists. Components
        // left without notifications are dropped, and without processorsByName nothing matches,
        // which gives an empty result.
        return components
            .map(component => ({
                ...component,
                notifications: component.notifications.filter(
                    ({ processorsByName }) => processorsByName?.[processorName],
                ),
            }))
            .filter(({ notifications }) => notifications.length);
    }

    /** Never rejects. */
    async markNotificationAsRead(notification: FormattedNotification | PushNotificationData): Promise<void> {
        const { id } = notification;
        // A push names its own site, which may not be the current one. Records from the list have
        // no such field and fall back to the current site.
        const siteId = ('site' in notification && notification.site) || CoreSites.getCurrentSiteId();

        // A push without a read field counts as unread and goes on.
        if (!id || ('read' in notification && notification.read === true)) {
            return;
        }

        try {
            await AddonNotifications.markNotificationRead(id, siteId);
        } catch {
            return;
        }

        // Comes after the site's answer and the attempt to update the cached lists, so listeners
        // that read again do not run ahead of the change. After a failure there is no event.
        CoreEvents.trigger(
            AddonNotificationsProvider.READ_CHANGED_EVENT,
            { id, time: CoreTimeUtils.timestamp() },
            siteId,
        );
    }
}

export const AddonNotificationsHelper = makeSingleton(AddonNotificationsHelperProvider);
