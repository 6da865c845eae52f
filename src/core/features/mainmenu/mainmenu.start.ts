/*
 * Adds the menu's top-level routes and makes the menu's provider available as CoreMainMenuTabs.
 * The address main matches only for a signed-in user, and others are sent to the sign-in page with
 * the address they wanted. The pages themselves load on demand.
 */
import { inject, Injector, makeEnvironmentProviders } from '@angular/core';
import { Router, ROUTES, type UrlTree } from '@angular/router';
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
                canMatch: [() => CoreSites.isLoggedIn() || getSignInPage()],
                // The injector has to be taken before the import: inject() works only
                // synchronously in here, not in the callback of a promise.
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

/** Whoever opens a page without being signed in gets there afterwards. */
function getSignInPage(): UrlTree {
    const router = inject(Router);
    const url = router.currentNavigation()?.extractedUrl.toString() ?? '';

    // An address such as /main/home/news is kept for later, but plain /main is not, since it names
    // no page to return to.
    return router.createUrlTree(['/login/sites'], {
        queryParams: url.startsWith('/main/') ? { redirectPath: url } : undefined,
    });
}
