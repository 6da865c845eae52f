import { inject } from '@angular/core';
import { type CanActivateFn, Router } from '@angular/router';
import { enterSite } from '@core/services/site-gate';
import { CoreDomUtils } from '@core/services/utils/dom';

/** Keeps links from leading people to a form that sends their password to a stranger. */
export const siteGateGuard: CanActivateFn = async ({ queryParams: { siteUrl } }) => {
    const router = inject(Router);

    try {
        if (siteUrl) {
            await enterSite(siteUrl);
        }

        return true;
    } catch (error) {
        void CoreDomUtils.showErrorModal(error);

        return router.parseUrl('/login/sites');
    }
};
