import { inject, Injector, makeEnvironmentProviders } from '@angular/core';
import { Router, ROUTES } from '@angular/router';
import { CoreMainMenuTabs } from '@core/services/navigator/main-menu-tabs';
import { CoreSites } from '@core/services/sites';
import { CoreMainMenuProvider } from './services/mainmenu';

export const CoreMainMenuModule = makeEnvironmentProviders([
    { provide: CoreMainMenuTabs, useExisting: CoreMainMenuProvider },
    {
        provide: ROUTES,
        multi: true,
        useValue: [
            {
                path: 'main',
                // The routes are read once, with those of the features, which only come with an account.
                canMatch: [() => CoreSites.isLoggedIn() || inject(Router).parseUrl('/login/sites')],
                loadChildren: () => {
                    const injector = inject(Injector);

                    return import('./mainmenu.routes').then(({ getRoutes }) => getRoutes(injector));
                },
            },
            {
                path: 'reload',
                loadComponent: () =>
                    import('./pages/reload/reload').then(({ CoreMainMenuReloadPage }) => CoreMainMenuReloadPage),
            },
        ],
    },
]);
