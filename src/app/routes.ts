import { ROUTES, type Routes } from '@angular/router';
import { CoreSites } from '@core/services/sites';
import { Router } from '@core/singletons/angular';
import { CoreFeatures } from '@core/utils/feature';

/** The first parts of the app's paths. Features add theirs under the router's token `ROUTES`. */
export const routes: Routes = [
    {
        path: '',
        pathMatch: 'full',
        redirectTo: () => (CoreSites.isLoggedIn() ? '/main' : '/login/sites'),
    },
];

export const lastRoutes: Routes = [
    {
        path: '',
        loadChildren: async () => (await CoreFeatures.register())?.get(ROUTES, [], { self: true }).flat() ?? [],
    },
    // An old bookmark, or an address typed wrong, opens the app's first screen. Mistakes inside the app stay errors.
    { matcher: consumed => (Router.navigated ? null : { consumed }), redirectTo: '/' },
];
