/*
 * Makes the notifications known to the app through routes and handlers. One lazy route serves both
 * the main menu and its tabs, and the preferences page is added to the site preferences. The
 * handlers are registered with their delegates in a callback given to `onAppStart`, and the main
 * menu handler is initialized after that.
 */
import { inject, Injector, makeEnvironmentProviders } from '@angular/core';
import type { Routes } from '@angular/router';
import { CoreContentLinksDelegate } from '@core/features/contentlinks/services/contentlinks-delegate';
import { CoreMainMenuDelegate } from '@core/features/mainmenu/services/mainmenu-delegate';
import { CorePushNotificationsDelegate } from '@core/features/pushnotifications/services/push-delegate';
import { CoreSettingsDelegate } from '@core/features/settings/services/settings-delegate';
import { CoreCronDelegate } from '@core/services/cron';
import { onAppStart } from '@core/utils/feature';
import {
    MAIN_MENU_ROUTES,
    MAIN_MENU_TAB_ROUTES,
    provideModuleRoutes,
    SITE_PREFERENCES_ROUTES,
} from '@core/utils/routes';
import { NOTIFICATIONS_PAGE_NAME } from './constants';
import { AddonNotificationsCronHandler } from './services/handlers/cron';
import { AddonNotificationsMainMenuHandler } from './services/handlers/mainmenu';
import { AddonNotificationsLinkHandler } from './services/handlers/notifications-link';
import { AddonNotificationsPreferencesLinkHandler } from './services/handlers/preferences-link';
import { AddonNotificationsPushClickHandler } from './services/handlers/push-click';
import {
    AddonNotificationsSettingsHandler,
    AddonNotificationsSettingsHandlerService,
} from './services/handlers/settings';

/**
 * Shared by both places below, so a change here affects the main menu and the tabs alike.
 */
const route = {
    path: NOTIFICATIONS_PAGE_NAME,
    loadChildren: async (): Promise<Routes> => {
        // `inject` works only while the injection context is active, which ends at the first
        // `await`. The injector is therefore taken before the import and handed on.
        const injector = inject(Injector);

        return (await import('./notifications.routes')).buildRoutes(injector);
    },
};

export const AddonNotificationsModule = makeEnvironmentProviders([
    provideModuleRoutes(MAIN_MENU_ROUTES, { children: [route] }),
    provideModuleRoutes(MAIN_MENU_TAB_ROUTES, [route]),
    provideModuleRoutes(SITE_PREFERENCES_ROUTES, [
        {
            path: AddonNotificationsSettingsHandlerService.PAGE_NAME,
            // The dynamic import keeps the page's code out of the start of the app until the route
            // is opened.
            loadComponent: async () => (await import('./pages/settings/settings')).AddonNotificationsSettingsPage,
        },
    ]),
    onAppStart(() => {
        CoreMainMenuDelegate.registerHandler(AddonNotificationsMainMenuHandler.instance);
        CoreCronDelegate.register(AddonNotificationsCronHandler.instance);
        CorePushNotificationsDelegate.registerClickHandler(AddonNotificationsPushClickHandler.instance);
        CoreSettingsDelegate.registerHandler(AddonNotificationsSettingsHandler.instance);
        CoreContentLinksDelegate.registerHandler(AddonNotificationsLinkHandler.instance);
        CoreContentLinksDelegate.registerHandler(AddonNotificationsPreferencesLinkHandler.instance);
        // Stays last, so that the handler is already registered with its delegate when it starts
        // its own work.
        AddonNotificationsMainMenuHandler.initialize();
    }),
]);
