/*
 * Connects the calendar to the app: database schemas, routes and, once the app starts, the menu,
 * links, outboxes, reminder clicks and background work. Pages and the larger services are imported
 * inside callbacks, so the start doesn't have to load them. Reminders are brought up to date in
 * two ways, for one site when it is added and at intervals by a cron job.
 */
import { inject, Injector, makeEnvironmentProviders } from '@angular/core';
import type { Routes } from '@angular/router';
import { CoreContentLinksDelegate } from '@core/features/contentlinks/services/contentlinks-delegate';
import { CoreMainMenuDelegate } from '@core/features/mainmenu/services/mainmenu-delegate';
import type { ReminderNotificationData } from '@core/features/reminders/services/reminders';
import { CoreCronDelegate } from '@core/services/cron';
import { CoreLocalNotifications } from '@core/services/local-notifications';
import { registerOutboxes } from '@core/services/outbox-job';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { ApplicationInit } from '@core/singletons/angular';
import { CoreEvents } from '@core/singletons/events';
import { onAppStart } from '@core/utils/feature';
import { ignoreErrors } from '@core/utils/promises';
import { MAIN_MENU_ROUTES, MAIN_MENU_TAB_ROUTES, provideModuleRoutes } from '@core/utils/routes';
import { wait } from '@core/utils/timing';
import { CALENDAR_COMPONENT } from './component';
import { CALENDAR_SITE_SCHEMA } from './services/database/calendar';
import { CALENDAR_OFFLINE_SITE_SCHEMA, DELETED_EVENTS_TABLE, EVENTS_TABLE } from './services/database/calendar-offline';
import { AddonCalendarMainMenuHandler, AddonCalendarMainMenuHandlerService } from './services/handlers/mainmenu';
import { AddonCalendarViewLinkHandler } from './services/handlers/view-link';

/** Milliseconds between two looks at what lies ahead. */
const REMINDERS_INTERVAL = 6 * 3_600_000;

/** Milliseconds that the start of the app has for itself. */
const REMINDERS_DELAY = 30_000;

const route = {
    path: AddonCalendarMainMenuHandlerService.PAGE_NAME,
    loadChildren: async (): Promise<Routes> => {
        // inject works only while Angular runs this function synchronously. After the await the
        // context is gone and it would throw, so the injector is fetched first and handed on.
        const injector = inject(Injector);

        return (await import('./calendar.routes')).buildRoutes(injector);
    },
};

/**
 * The same route object serves the main menu's children and the tabs, so a change to it shows in
 * both places.
 */
export const AddonCalendarModule = makeEnvironmentProviders([
    { provide: CORE_SITE_SCHEMAS, useValue: [CALENDAR_SITE_SCHEMA, CALENDAR_OFFLINE_SITE_SCHEMA], multi: true },
    provideModuleRoutes(MAIN_MENU_ROUTES, { children: [route] }),
    provideModuleRoutes(MAIN_MENU_TAB_ROUTES, [route]),
    onAppStart(() => {
        CoreMainMenuDelegate.registerHandler(AddonCalendarMainMenuHandler.instance);
        CoreContentLinksDelegate.registerHandler(AddonCalendarViewLinkHandler.instance);
        // Edited and deleted events wait in separate tables, but one service sends both. It is
        // given as a function, so its code is imported when that function is called.
        registerOutboxes(
            [{ table: EVENTS_TABLE }, { table: DELETED_EVENTS_TABLE }],
            async () => (await import('./services/calendar-sync')).AddonCalendarSync,
        );
        CoreLocalNotifications.registerClick<ReminderNotificationData>(CALENDAR_COMPONENT, async data => {
            // The click may be what launched the app, so nothing of the calendar is touched until
            // initialization is done.
            await ApplicationInit.donePromise;
            const { AddonCalendar } = await import('./services/calendar');
            await AddonCalendar.notificationClicked(data);
        });
        // New accounts are reminded of what lies ahead, also by those who never open the calendar.
        CoreEvents.on(CoreEvents.SITE_ADDED, async ({ siteId }) => {
            const { AddonCalendar } = await import('./services/calendar');
            // An event listener has no caller to handle its rejection, so a failure to set
            // reminders is dropped here.
            await ignoreErrors(AddonCalendar.updateSiteEventReminders(siteId));
        });
        // And of what is planned later.
        CoreCronDelegate.register({
            name: 'AddonCalendarReminders',
            isSync: () => false,
            getInterval: () => REMINDERS_INTERVAL,
            async execute(siteId) {
                // The pause applies to each run, not just the first, and comes before the import,
                // so loading the code is put off as well. Errors from the update go back to
                // whoever called execute.
                await wait(REMINDERS_DELAY);
                const { AddonCalendar } = await import('./services/calendar');
                await AddonCalendar.updateAllSitesEventReminders(siteId);
            },
        });
    }),
]);
