/*
 * Builds what lies below the notifications' path. A notification opens as a child of the list on
 * tablets and as a page of its own on mobiles, and an empty path leads to the list.
 */
import type { Injector } from '@angular/core';
import type { Route, Routes } from '@angular/router';
import { CoreScreen } from '@core/services/screen';
import { buildTabMainRoutes, conditionalRoutes } from '@core/utils/routes';
import { NOTIFICATIONS_PAGE_NAME, SINGLE_PAGE_NAME } from './constants';
import { AddonNotificationsListPage } from './pages/list/list';

const getNotificationRoute = (path: string): Route => ({
    path,
    loadComponent: async () => (await import('./pages/notification/notification')).AddonNotificationsNotificationPage,
});

/** The list of notifications, one of them beside it where there is room. */
export function buildRoutes(injector: Injector): Routes {
    // The single page takes `:key` instead of `:id`, so its path supplies no id to search the list
    // for.
    return [
        {
            path: 'list',
            component: AddonNotificationsListPage,
            data: { mainMenuTabRoot: NOTIFICATIONS_PAGE_NAME },
            children: conditionalRoutes([getNotificationRoute(':id')], () => CoreScreen.isTablet),
        },
        ...conditionalRoutes([getNotificationRoute('list/:id')], () => CoreScreen.isMobile),
        getNotificationRoute(`${SINGLE_PAGE_NAME}/:key`),
        ...buildTabMainRoutes(injector, { redirectTo: 'list', pathMatch: 'full' }),
    ];
}
