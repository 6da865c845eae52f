/*
 * Sets up the storage pages: it adds their routes and, when the app starts, registers the settings
 * entry that leads to them. Both pages are imported only when their route is opened.
 */
import { makeEnvironmentProviders } from '@angular/core';
import type { Route } from '@angular/router';
import { CoreSettingsDelegate } from '@core/features/settings/services/settings-delegate';
import { onAppStart } from '@core/utils/feature';
import { MAIN_MENU_TAB_ROUTES, provideModuleRoutes, SITE_PREFERENCES_ROUTES } from '@core/utils/routes';
import {
    AddonStorageManagerSettingsHandler,
    AddonStorageManagerSettingsHandlerService,
} from './services/handlers/settings';

const path = AddonStorageManagerSettingsHandlerService.PAGE_NAME;

/**
 * Belongs to the routes of the main menu's tabs, not to the preferences like the list, as the list
 * opens a course by a path of the site: course 7 is at /storage/7.
 */
const courseRoute: Route = {
    path: `${path}/:courseId`,
    loadComponent: async () =>
        (await import('./pages/course-storage/course-storage')).AddonStorageManagerCourseStoragePage,
};

export const AddonStorageManagerModule = makeEnvironmentProviders([
    provideModuleRoutes(SITE_PREFERENCES_ROUTES, [
        {
            path,
            loadComponent: async () =>
                (await import('./pages/courses-storage/courses-storage')).AddonStorageManagerCoursesStoragePage,
        },
    ]),
    provideModuleRoutes(MAIN_MENU_TAB_ROUTES, [courseRoute]),
    onAppStart(() => CoreSettingsDelegate.registerHandler(AddonStorageManagerSettingsHandler.instance)),
]);
