import type { Params } from '@angular/router';
import { CoreNavigator } from '@core/services/navigator';
import type { SiteRedirectData } from '@core/services/sites/types';
import { Location, Router } from '@core/singletons/angular';
import { CoreObject } from '@core/singletons/object';

/** Where the user was going when a page for signing in came in between; nothing when nowhere. */
export function getRedirectData(params?: Params): SiteRedirectData | undefined {
    const redirectPath = CoreNavigator.getRouteParam('redirectPath', { params });
    const redirectOptions = CoreNavigator.getRouteObjectParam<object>('redirectOptions', { params });
    const urlToOpen = CoreNavigator.getRouteParam('urlToOpen', { params });

    if (!redirectPath && !urlToOpen) {
        return undefined;
    }

    return CoreObject.withoutEmpty({
        ...(redirectPath && !redirectOptions ? splitPath(redirectPath) : { redirectPath, redirectOptions }),
        urlToOpen,
    });
}

/** What of a page's parameters tells the next one where the user was going. */
export function pickRedirectParams({ redirectPath, redirectOptions, urlToOpen }: Params): Params {
    return CoreObject.withoutEmpty({ redirectPath, redirectOptions, urlToOpen });
}

/** Where an account goes on after something that has to be done first, such as signing in again. */
export function getCurrentPage(siteId: string): SiteRedirectData {
    // People on their way to a page don't want the one that they leave. Without a session a page can lead to the accounts.
    const target = Router.currentNavigation()?.extractedUrl.toString() ?? '';
    const url = /^\/(main\/|login\/reconnect)/.test(target) ? target : Location.path();

    const { queryParams } = Router.parseUrl(url);
    const isOfOther = url.startsWith('/login/') && !!queryParams['siteId'] && queryParams['siteId'] !== siteId;
    if (isOfOther) {
        return {};
    }

    const params = pickRedirectParams(queryParams);
    if (params.redirectPath || params.urlToOpen) {
        return params;
    }

    return url.startsWith('/main/') ? splitPath(url) : {};
}

/** A page of the app has its parameters behind its path. */
function splitPath(url: string): SiteRedirectData {
    const [redirectPath] = url.split('?');

    return CoreObject.withoutEmpty({
        redirectPath,
        redirectOptions: redirectPath.startsWith('/main/')
            ? { params: Router.parseUrl(url).queryParams, preferCurrentTab: false }
            : undefined,
    });
}
