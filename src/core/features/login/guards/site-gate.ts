import { inject } from '@angular/core';
import { type CanActivateFn, Router } from '@angular/router';
import { findSnapshotParam } from '@core/services/navigator/routes';
import { enterSite } from '@core/services/site-gate';
import { CoreDomUtils } from '@core/services/utils/dom';

/** Keeps links from leading people to a form that sends their password to a stranger. */
export const siteGateGuard: CanActivateFn = async route => {
    const router = inject(Router);
    // Pages read the query, and the matrix parameters of each segment of their path.
    const siteUrl = findSnapshotParam('siteUrl', route.firstChild ?? route);

    try {
        if (siteUrl) {
            await enterSite(String(siteUrl));
        }

        return true;
    } catch (error) {
        void CoreDomUtils.showErrorModal(error);

        return router.parseUrl('/login/sites');
    }
};
