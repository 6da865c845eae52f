import { inject, Injector, makeEnvironmentProviders } from '@angular/core';
import type { Routes } from '@angular/router';
import { CoreContentLinksDelegate } from '@core/features/contentlinks/services/contentlinks-delegate';
import { CoreMainMenuDelegate } from '@core/features/mainmenu/services/mainmenu-delegate';
import { CoreLocalNotifications } from '@core/services/local-notifications';
import { registerOutboxes } from '@core/services/outbox-job';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { ApplicationInit } from '@core/singletons/angular';
import { CoreEvents } from '@core/singletons/events';
import { onAppStart } from '@core/utils/feature';
import { ignoreErrors } from '@core/utils/promises';
import { MAIN_MENU_ROUTES, MAIN_MENU_TAB_ROUTES, provideModuleRoutes } from '@core/utils/routes';
import { CALENDAR_COMPONENT } from './component';
import { CALENDAR_SITE_SCHEMA } from './services/database/calendar';
import { CALENDAR_OFFLINE_SITE_SCHEMA, DELETED_EVENTS_TABLE, EVENTS_TABLE } from './services/database/calendar-offline';
import { AddonCalendarMainMenuHandler, AddonCalendarMainMenuHandlerService } from './services/handlers/mainmenu';
import { AddonCalendarViewLinkHandler } from './services/handlers/view-link';

const route = {
    path: AddonCalendarMainMenuHandlerService.PAGE_NAME,
    loadChildren: async (): Promise<Routes> => {
        const injector = inject(Injector);

        return (await import('./calendar.routes')).buildRoutes(injector);
    },
};

export const AddonCalendarModule = makeEnvironmentProviders([
    { provide: CORE_SITE_SCHEMAS, useValue: [CALENDAR_SITE_SCHEMA, CALENDAR_OFFLINE_SITE_SCHEMA], multi: true },
    provideModuleRoutes(MAIN_MENU_ROUTES, { children: [route] }),
    provideModuleRoutes(MAIN_MENU_TAB_ROUTES, [route]),
    onAppStart(() => {
        CoreMainMenuDelegate.registerHandler(AddonCalendarMainMenuHandler.instance);
        CoreContentLinksDelegate.registerHandler(AddonCalendarViewLinkHandler.instance);
        registerOutboxes(
            [{ table: EVENTS_TABLE }, { table: DELETED_EVENTS_TABLE }],
            async () => (await import('./services/calendar-sync')).AddonCalendarSync,
        );
        CoreLocalNotifications.registerClick<{ instanceId: number; siteId: string }>(CALENDAR_COMPONENT, async data => {
            await ApplicationInit.donePromise;
            const { AddonCalendar } = await import('./services/calendar');
            await AddonCalendar.notificationClicked(data);
        });
        // New accounts are reminded of what lies ahead, also by those who never open the calendar.
        CoreEvents.on(CoreEvents.SITE_ADDED, async ({ siteId }) => {
            const { AddonCalendar } = await import('./services/calendar');
            await ignoreErrors(AddonCalendar.updateSiteEventReminders(siteId));
        });
    }),
]);
