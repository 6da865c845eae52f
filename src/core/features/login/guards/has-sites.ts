/*
 * Lets a navigation go on when the device holds at least one site, and otherwise answers with a
 * UrlTree, which makes the router go to the page for adding one. Both guard methods share one
 * check, but only activation has query parameters to hand on.
 */
import { inject, Injectable } from '@angular/core';
import {
    type ActivatedRouteSnapshot,
    type CanActivate,
    type CanLoad,
    type Params,
    Router,
    type UrlTree,
} from '@angular/router';
import { CoreSites } from '@core/services/sites';
import { CoreObject } from '@core/singletons/object';
import { ignoreErrors } from '@core/utils/promises';
import { CoreLoginHelper } from '../services/login-helper';
import { pickRedirectParams } from '../services/login-helper/redirect';

/** Sends those who have no account on the device to add a site. */
@Injectable({ providedIn: 'root' })
export class CoreLoginHasSitesGuard implements CanActivate, CanLoad {
    private readonly router = inject(Router);

    canActivate({ queryParams }: ActivatedRouteSnapshot): Promise<true | UrlTree> {
        return this.check(queryParams);
    }

    canLoad(): Promise<true | UrlTree> {
        return this.check();
    }

    private async check(queryParams: Params = {}): Promise<true | UrlTree> {
        // A list that can't be read counts as an empty one, so the failure leads to adding a site
        // instead of breaking the navigation.
        const sites = await ignoreErrors(CoreSites.getSites(), []);

        if (sites.length) {
            return true;
        }

        const [path, params] = await CoreLoginHelper.getAddSiteRouteInfo();
        const tree = this.router.parseUrl(path);
        // The route's own parameters are spread last, so they win over a redirect parameter of the
        // same name.
        tree.queryParams = { ...pickRedirectParams(queryParams), ...CoreObject.withoutEmpty(params) };

        return tree;
    }
}
