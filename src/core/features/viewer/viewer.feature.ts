/*
 * Adds the path `viewer` to the tabs of the main menu and loads its routes on demand.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { MAIN_MENU_TAB_ROUTES, provideModuleRoutes } from '@core/utils/routes';

export const CoreViewerModule = makeEnvironmentProviders([
    provideModuleRoutes(MAIN_MENU_TAB_ROUTES, [
        { path: 'viewer', loadChildren: async () => (await import('./viewer.routes')).CoreViewerLazyModule },
    ]),
]);
