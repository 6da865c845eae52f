import type { Routes } from '@angular/router';
import { CoreSites } from '@core/services/sites';
import { Router } from '@core/singletons/angular';

/** The first parts of the app's paths. Features add theirs under the router's token `ROUTES`. */
export const routes: Routes = [
    {
        path: '',
        pathMatch: 'full',
        redirectTo: () => (CoreSites.isLoggedIn() ? '/main' : '/login/sites'),
    },
];

/** An old bookmark, or an address typed wrong, opens the app's first screen. Mistakes inside the app stay errors. */
export const lastRoutes: Routes = [{ matcher: consumed => (Router.navigated ? null : { consumed }), redirectTo: '/' }];
