/*
 * Maps the paths below the login to their pages and decides which guards run before them. The
 * pages that get their site from a siteUrl parameter pass siteGateGuard first, while those for an
 * account that exists already work with a siteId and have no guard of their own. Most pages are
 * imported when they are opened.
 */
import type { Routes } from '@angular/router';
import { renewedPageRoute } from '@core/components/renewed-page/renewed-page';
import { CanLeaveGuard } from '@core/guards/can-leave';
import { CoreLoginHasSitesGuard } from './guards/has-sites';
import { siteGateGuard } from './guards/site-gate';
import { CoreLoginCredentialsLazyModule } from './pages/credentials/credentials.routes';
import { CoreLoginHelper } from './services/login-helper';

/**
 * The redirect needs the full match: an empty path is a prefix of every address, so without it the
 * redirect would catch the paths below it too.
 */
export const routes: Routes = [
    { path: '', pathMatch: 'full', redirectTo: 'sites' },
    {
        path: 'sites',
        canActivate: [CoreLoginHasSitesGuard],
        // The router loads the component after the guards have answered, so those who are sent on
        // to add a site don't wait for this page's script.
        loadComponent: async () => (await import('./pages/sites/sites')).CoreLoginSitesPage,
    },
    {
        path: 'site',
        // Has no guard that asks for an account, so it can be reached while the list of sites is
        // empty.
        loadComponent: async () => (await import('./pages/site/site')).CoreLoginSitePage,
    },
    // The first page of newcomers comes with the app's own script.
    {
        path: 'credentials',
        canActivate: [siteGateGuard],
        // The guard also checks the site of a link that comes while the page is open.
        runGuardsAndResolvers: 'paramsOrQueryParamsChange',
        children: CoreLoginCredentialsLazyModule,
    },
    { path: 'reconnect', loadChildren: () => CoreLoginHelper.getReconnectRouteModule() },
    {
        path: 'emailsignup',
        canActivate: [siteGateGuard],
        canDeactivate: [CanLeaveGuard],
        ...renewedPageRoute(
            ['siteUrl'],
            async () => (await import('./pages/email-signup/email-signup')).CoreLoginEmailSignupPage,
        ),
    },
    {
        path: 'forgottenpassword',
        canActivate: [siteGateGuard],
        ...renewedPageRoute(
            ['siteUrl'],
            async () => (await import('./pages/forgotten-password/forgotten-password')).CoreLoginForgottenPasswordPage,
        ),
    },
    {
        path: 'changepassword',
        ...renewedPageRoute(
            ['siteId'],
            async () => (await import('./pages/change-password/change-password')).CoreLoginChangePasswordPage,
        ),
    },
    {
        path: 'sitepolicy',
        ...renewedPageRoute(
            ['siteId'],
            async () => (await import('./pages/site-policy/site-policy')).CoreLoginSitePolicyPage,
        ),
    },
];
