/*
 * Ties messaging into the app: its database tables, its routes and the handlers through which
 * other features reach it. The providers are collected when the app is configured, while the
 * handlers are registered by the callback given to `onAppStart`. Pages and the sync service are
 * imported on demand, so that they do not weigh on the start.
 */
import { inject, Injector, makeEnvironmentProviders } from '@angular/core';
import type { Routes } from '@angular/router';
import { CoreContentLinksDelegate } from '@core/features/contentlinks/services/contentlinks-delegate';
import { CoreMainMenuDelegate } from '@core/features/mainmenu/services/mainmenu-delegate';
import { CorePushNotificationsDelegate } from '@core/features/pushnotifications/services/push-delegate';
import { CoreSettingsDelegate } from '@core/features/settings/services/settings-delegate';
import { CoreUserDelegate } from '@core/features/user/services/user-delegate';
import { CoreCronDelegate } from '@core/services/cron';
import { registerOutboxes } from '@core/services/outbox-job';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { onAppStart } from '@core/utils/feature';
import {
    MAIN_MENU_ROUTES,
    MAIN_MENU_TAB_ROUTES,
    provideModuleRoutes,
    SITE_PREFERENCES_ROUTES,
} from '@core/utils/routes';
import { MESSAGES_PAGE_NAME } from './constants';
import {
    CONVERSATION_MESSAGES_TABLE,
    MESSAGES_OFFLINE_SITE_SCHEMA,
    MESSAGES_TABLE,
} from './services/database/messages';
import {
    AddonMessagesContactRequestLinkHandler,
    AddonMessagesDiscussionLinkHandler,
    AddonMessagesIndexLinkHandler,
} from './services/handlers/links';
import { AddonMessagesMainMenuHandler } from './services/handlers/mainmenu';
import { AddonMessagesPushClickHandler } from './services/handlers/push-click';
import { AddonMessagesSettingsHandler, AddonMessagesSettingsHandlerService } from './services/handlers/settings';
import { AddonMessagesSendMessageUserHandler } from './services/handlers/user-send-message';

/**
 * One route object serves two places below: as a child of the main menu and among the routes of
 * its tabs.
 */
const route = {
    path: MESSAGES_PAGE_NAME,
    // Runs when the router first needs a path below the tab.
    loadChildren: async (): Promise<Routes> => {
        // Has to come before the `await`: `inject` works only during the synchronous part of this
        // call, and after the import there is no injection context left. Hence the injector is
        // fetched here and passed on.
        const injector = inject(Injector);

        return (await import('./messages.routes')).buildRoutes(injector);
    },
};

/**
 * With `multi`, the schema joins those of other features under the same token instead of replacing
 * them.
 */
export const AddonMessagesModule = makeEnvironmentProviders([
    { provide: CORE_SITE_SCHEMAS, useValue: [MESSAGES_OFFLINE_SITE_SCHEMA], multi: true },
    provideModuleRoutes(MAIN_MENU_ROUTES, { children: [route] }),
    provideModuleRoutes(MAIN_MENU_TAB_ROUTES, [route]),
    provideModuleRoutes(SITE_PREFERENCES_ROUTES, [
        {
            path: AddonMessagesSettingsHandlerService.PAGE_NAME,
            loadComponent: async () => (await import('./pages/settings/settings')).AddonMessagesSettingsPage,
        },
    ]),
    onAppStart(() => {
        CoreMainMenuDelegate.registerHandler(AddonMessagesMainMenuHandler.instance);
        // The same instance is both the entry in the menu and a job for cron, so both work on one
        // state.
        CoreCronDelegate.register(AddonMessagesMainMenuHandler.instance);
        CoreSettingsDelegate.registerHandler(AddonMessagesSettingsHandler.instance);
        CoreContentLinksDelegate.registerHandler(AddonMessagesIndexLinkHandler.instance);
        CoreContentLinksDelegate.registerHandler(AddonMessagesDiscussionLinkHandler.instance);
        CoreContentLinksDelegate.registerHandler(AddonMessagesContactRequestLinkHandler.instance);
        CorePushNotificationsDelegate.registerClickHandler(AddonMessagesPushClickHandler.instance);
        CoreUserDelegate.registerHandler(AddonMessagesSendMessageUserHandler.instance);
        // Two tables are served by one sync service, which is fetched only when the given function
        // is called.
        registerOutboxes(
            [{ table: MESSAGES_TABLE }, { table: CONVERSATION_MESSAGES_TABLE }],
            async () => (await import('./services/messages-sync')).AddonMessagesSync,
        );
        AddonMessagesMainMenuHandler.initialize();
    }),
]);
