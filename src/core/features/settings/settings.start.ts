/*
 * Registers the routes of the settings and starts the settings helper with the app. The pages are
 * imported when their route is opened, while the helper belongs to the start because it applies
 * zoom and colours. A failure there is logged and doesn't stop the app.
 */
import { inject, Injector, makeEnvironmentProviders } from '@angular/core';
import { ROUTES } from '@angular/router';
import { REFUSED_WORK_PAGE } from '@core/services/database/refused-work';
import { onAppStart } from '@core/utils/feature';
import { MAIN_MENU_TAB_ROUTES, provideModuleRoutes } from '@core/utils/routes';
import { CoreLogger } from '@core/singletons/logger';
import { CoreSettingsHelper } from './services/settings-helper';

export const CoreSettingsModule = makeEnvironmentProviders([
    {
        provide: ROUTES,
        multi: true,
        useValue: [
            { path: 'settings', loadChildren: async () => (await import('./settings.routes')).CoreSettingsLazyModule },
        ],
    },
    provideModuleRoutes(MAIN_MENU_TAB_ROUTES, [
        {
            path: 'preferences',
            loadChildren: () => {
                // Has to be fetched before the import: `inject` works only while the router calls
                // this function, and that context is gone once the promise resolves.
                const injector = inject(Injector);

                return import('./settings.routes').then(({ getPreferencesRoutes }) => getPreferencesRoutes(injector));
            },
        },
        {
            path: REFUSED_WORK_PAGE,
            loadComponent: async () => (await import('./pages/refused-work/refused-work')).CoreRefusedWorkPage,
        },
    ]),
    onAppStart(() => {
        // The first screen doesn't wait for it.
        CoreSettingsHelper.initialize().catch(error =>
            CoreLogger.getInstance('CoreSettingsModule').error("The settings can't be applied", error),
        );
    }),
]);
