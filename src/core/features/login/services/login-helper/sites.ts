/*
 * Works out where the login pages lead: to adding a site, back, or on to a site's first page.
 * `getAddSiteRouteInfo` supplies the route for adding a site to both `goToAddSite` and
 * `getBackPath`.
 */
import { CoreConstants } from '@core/constants';
import { CoreNavigator, type NavigationOptions } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { getFixedSites } from '@core/services/sites/fixed-sites';
import { getRedirectData } from './redirect';
import type { PageRoute } from './types';

const ACCOUNTS_PATH = '/login/sites';

export async function goToAddSite(setRoot: boolean, showKeyboard: boolean): Promise<void> {
    let [path, params] = await getAddSiteRouteInfo(showKeyboard);

    // A logged-in user has to leave the account first, so the target becomes the accounts page,
    // told by `openAddSite` to go on from there. Path and params are set before `redirect` is
    // built from them.
    if (CoreSites.isLoggedIn()) {
        path = ACCOUNTS_PATH;
        params = { openAddSite: true, showKeyboard };

        const redirect = { redirectPath: path, redirectOptions: { params } };

        // A true result ends the work here; otherwise the navigation below opens the same target.
        if (await CoreSites.logoutForRedirect(CoreConstants.NO_SITE_ID, redirect)) {
            return;
        }
    } else {
        // The route's own params come last, so they win over redirect data with the same name.
        params = { ...getRedirectData(), ...params };
    }

    await CoreNavigator.navigate(path, { params, reset: setRoot });
}

export async function getAddSiteRouteInfo(showKeyboard?: boolean): Promise<PageRoute> {
    const sites = await getFixedSites();

    // Exactly one fixed site skips the choice of a site; none or several lead to it.
    return sites.length === 1 ? ['/login/credentials', { siteUrl: sites[0].url }] : ['/login/site', { showKeyboard }];
}

export async function getBackPath(): Promise<string | undefined> {
    const [path] = (await CoreSites.hasSites()) ? [ACCOUNTS_PATH] : await getAddSiteRouteInfo();

    // Undefined means that the user is already on the page that back would lead to.
    return CoreNavigator.isCurrent(path) ? undefined : path;
}

export function goToSiteInitialPage(
    page?: string,
    params?: Record<string, unknown>,
    options?: NavigationOptions,
    url?: string,
): Promise<boolean> {
    // `params` follows the spread, so any `params` inside `options` are replaced.
    return CoreNavigator.navigateToSiteHome({
        ...options,
        params: { redirectPath: page, redirectOptions: { params }, urlToOpen: url },
    });
}
