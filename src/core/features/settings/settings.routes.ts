/*
 * Defines the routes of the app's settings and of an account's preferences, both with the same
 * layout. The section routes are handed over twice: as children of the overview page for tablets,
 * which keeps that page beside the open section, and as its siblings for mobiles, where a section
 * takes the whole screen. The conditions are passed as functions, not as values read once while
 * the routes are built.
 */
import type { Injector } from '@angular/core';
import type { Routes } from '@angular/router';
import { CoreScreen } from '@core/services/screen';
import { conditionalRoutes, resolveModuleRoutes, SITE_PREFERENCES_ROUTES } from '@core/utils/routes';

const sections: Routes = [
    {
        path: 'general',
        loadComponent: async () => (await import('./pages/general/general')).CoreSettingsGeneralPage,
    },
    {
        path: 'sync',
        loadComponent: async () =>
            (await import('./pages/synchronization/synchronization')).CoreSettingsSynchronizationPage,
    },
    {
        path: 'spaceusage',
        loadComponent: async () => (await import('./pages/space-usage/space-usage')).CoreSettingsSpaceUsagePage,
    },
    {
        path: 'about',
        loadComponent: async () => (await import('./pages/about/about')).CoreSettingsAboutPage,
    },
    {
        path: 'deviceinfo/dev',
        // A sibling of "deviceinfo" and not its child, so this page takes the other's place
        // instead of opening inside it.
        loadComponent: async () => (await import('./pages/dev/dev')).CoreSettingsDevPage,
    },
    {
        path: 'deviceinfo',
        loadComponent: async () => (await import('./pages/device-info/device-info')).CoreSettingsDeviceInfoPage,
    },
];

/** The settings of the app, below "settings". */
export const CoreSettingsLazyModule: Routes = [
    {
        path: '',
        loadComponent: async () => (await import('./pages/index/index')).CoreSettingsIndexPage,
        children: conditionalRoutes(sections, () => CoreScreen.isTablet),
    },
    ...conditionalRoutes(sections, () => CoreScreen.isMobile),
];

/** The preferences of an account, below "preferences" in every tab of the main menu, with the screens that features add. */
export function getPreferencesRoutes(injector: Injector): Routes {
    const { siblings, children } = resolveModuleRoutes(injector, SITE_PREFERENCES_ROUTES);
    // Both kinds of contributed routes are treated alike here. The router takes the first match,
    // so a child wins over a sibling with the same path.
    const routes = [...children, ...siblings];

    return [
        {
            path: '',
            loadComponent: async () => (await import('./pages/preferences/preferences')).CoreSitePreferencesPage,
            children: conditionalRoutes(routes, () => CoreScreen.isTablet),
        },
        ...conditionalRoutes(routes, () => CoreScreen.isMobile),
    ];
}
