/*
 * Adds the login to the app: its routes below 'login', the login helper as the one who handles
 * sign-in for URL schemes, and the work to do when the app starts. A guard on the parent route
 * covers all pages of the login at once.
 */
import { inject, makeEnvironmentProviders } from '@angular/core';
import { Router, ROUTES } from '@angular/router';
import { CoreCronDelegate } from '@core/services/cron';
import { CoreSites } from '@core/services/sites';
import { CoreURLSchemesSignIn } from '@core/services/urlschemes/sign-in';
import { onAppStart } from '@core/utils/feature';
import { routes } from './login.routes';
import { CoreLoginCronHandler } from './services/login-cron-handler';
import { CoreLoginHelperProvider } from './services/login-helper';
import { preloadFirstPage } from './services/preload-pages';
import { openPagesOfSession } from './services/session-pages';

export const CoreLoginModule = makeEnvironmentProviders([
    { provide: ROUTES, multi: true, useValue: [{ path: 'login', canActivate: [isNoWayBack], children: routes }] },
    { provide: CoreURLSchemesSignIn, useExisting: CoreLoginHelperProvider },
    onAppStart(() => {
        CoreCronDelegate.register(CoreLoginCronHandler.instance);
        openPagesOfSession();
        preloadFirstPage();
    }),
]);

/** The browser remembers the pages where somebody has signed in. Its way back leaves them alone. */
function isNoWayBack(): boolean {
    // While the guard runs, url is still the address that is being left. People who are among the
    // login pages can therefore go back and forth there, even when signed in.
    const { url, currentNavigation } = inject(Router);

    // Somebody signed in who presses the browser's back button outside of /login/ gets false,
    // which cancels the navigation. A link or a call of navigate has another trigger and passes.
    return currentNavigation()?.trigger !== 'popstate' || !CoreSites.isLoggedIn() || url.startsWith('/login/');
}
