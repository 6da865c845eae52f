import { makeEnvironmentProviders } from '@angular/core';
import { ROUTES } from '@angular/router';
import { CoreMainMenuTabs } from '@core/services/navigator/main-menu-tabs';
import { onAppStart } from '@core/utils/feature';
import { CoreMainMenuHomeHandler } from './services/handlers/home';
import { CoreMainMenuProvider } from './services/mainmenu';
import { CoreMainMenuDelegate } from './services/mainmenu-delegate';

export const CoreMainMenuModule = makeEnvironmentProviders([
    { provide: CoreMainMenuTabs, useExisting: CoreMainMenuProvider },
    {
        provide: ROUTES,
        multi: true,
        useValue: [
            { path: 'main', loadChildren: () => import('./mainmenu.routes').then(({ getRoutes }) => getRoutes) },
            {
                path: 'reload',
                loadComponent: () => import('./pages/reload/reload').then(({ CoreMainMenuReloadPage }) => CoreMainMenuReloadPage),
            },
        ],
    },
    onAppStart(() => CoreMainMenuDelegate.registerHandler(CoreMainMenuHomeHandler.instance)),
]);
