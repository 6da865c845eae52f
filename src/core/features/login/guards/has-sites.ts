import { inject, Injectable } from '@angular/core';
import { type CanActivate, type CanLoad, Router, type UrlTree } from '@angular/router';
import { CoreSites } from '@core/services/sites';
import { CoreObject } from '@core/singletons/object';
import { ignoreErrors } from '@core/utils/promises';
import { CoreLoginHelper } from '../services/login-helper';

/** Sends those who have no account on the device to add a site. */
@Injectable({ providedIn: 'root' })
export class CoreLoginHasSitesGuard implements CanActivate, CanLoad {
    private readonly router = inject(Router);

    canActivate(): Promise<true | UrlTree> {
        return this.check();
    }

    canLoad(): Promise<true | UrlTree> {
        return this.check();
    }

    private async check(): Promise<true | UrlTree> {
        const sites = await ignoreErrors(CoreSites.getSites(), []);

        if (sites.length) {
            return true;
        }

        const [path, params] = await CoreLoginHelper.getAddSiteRouteInfo();
        const tree = this.router.parseUrl(path);
        tree.queryParams = CoreObject.withoutEmpty(params);

        return tree;
    }
}
