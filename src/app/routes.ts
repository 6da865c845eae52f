import type { Routes } from '@angular/router';
import { CoreSites } from '@core/services/sites';

/** The first parts of the app's paths. Features add theirs under the router's token `ROUTES`. */
export const routes: Routes = [
    {
        path: '',
        pathMatch: 'full',
        redirectTo: () => (CoreSites.isLoggedIn() ? '/main' : '/login/sites'),
    },
];
