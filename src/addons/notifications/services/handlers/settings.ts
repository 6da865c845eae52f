/*
 * Describes the entry for notifications among the preferences: its icon, title, page and class. It
 * is enabled in all cases and keeps no state.
 */
import { Injectable } from '@angular/core';
import type { SettingsHandler, SettingsHandlerData } from '@core/features/settings/services/settings-delegate';
import { makeSingleton } from '@core/singletons/singletons';

/** Leads from the preferences of an account to what the site tells the user, and how. */
@Injectable({ providedIn: 'root' })
export class AddonNotificationsSettingsHandlerService implements SettingsHandler {
    /**
     * The handler for preference links puts "preferences/" before this name to build its path, so
     * a new name changes where those links lead.
     */
    static readonly PAGE_NAME = 'notifications';

    readonly name = 'AddonNotifications';
    readonly priority = 500;

    async isEnabled(): Promise<boolean> {
        return true;
    }

    getDisplayData(): SettingsHandlerData {
        return {
            icon: 'fas-bell',
            title: 'addon.notifications.notifications',
            page: AddonNotificationsSettingsHandlerService.PAGE_NAME,
            class: 'addon-notifications-settings-handler',
        };
    }
}

export const AddonNotificationsSettingsHandler = makeSingleton(AddonNotificationsSettingsHandlerService);
