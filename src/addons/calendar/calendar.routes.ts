/*
 * Builds the routes below the calendar's own path. The index page is imported statically and
 * arrives together with this code, while the other pages are fetched when somebody opens them. The
 * injector is a parameter because the caller reaches this function after an await, where inject no
 * longer works.
 */
import type { Injector } from '@angular/core';
import type { Routes } from '@angular/router';
import { renewedPageRoute } from '@core/components/renewed-page/renewed-page';
import { CanLeaveGuard } from '@core/guards/can-leave';
import { buildTabMainRoutes } from '@core/utils/routes';
import { AddonCalendarIndexPage } from './pages/index/index';
import { AddonCalendarMainMenuHandlerService } from './services/handlers/mainmenu';

/** The calendar, its days and its events. */
export function buildRoutes(injector: Injector): Routes {
    // The edit path also serves new events, which come as edit/0 with their start and course as
    // query parameters. It is the one page here with a guard on leaving.
    return [
        {
            path: 'index',
            component: AddonCalendarIndexPage,
            data: { mainMenuTabRoot: AddonCalendarMainMenuHandlerService.PAGE_NAME },
        },
        {
            path: 'calendar-settings',
            loadComponent: async () => (await import('./pages/settings/settings')).AddonCalendarSettingsPage,
        },
        { path: 'day', loadComponent: async () => (await import('./pages/day/day')).AddonCalendarDayPage },
        { path: 'event/:id', loadComponent: async () => (await import('./pages/event/event')).AddonCalendarEventPage },
        {
            path: 'edit/:eventId',
            ...renewedPageRoute(
                ['timestamp', 'courseId'],
                async () => (await import('./pages/edit-event/edit-event')).AddonCalendarEditEventPage,
            ),
            canDeactivate: [CanLeaveGuard],
        },
        ...buildTabMainRoutes(injector, { redirectTo: 'index', pathMatch: 'full' }),
    ];
}
