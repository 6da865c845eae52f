import type { CoreSite } from '@core/classes/site/site';
import { CoreApp } from '@core/services/app';
import { CoreNavigator } from '@core/services/navigator';
import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import type { SiteRedirectData } from '@core/services/sites/types';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreEvents } from '@core/singletons/events';
import { Translate } from '@core/singletons/translate';
import { promiseWorks } from '@core/utils/promises';

export function getLogoutLabel(site: CoreSite | undefined = CoreSites.getCurrentSite()): string {
    return endsSession(site) ? 'core.mainmenu.logout' : 'core.mainmenu.switchaccount';
}

/**
 * Warns a user without a connection before leaving the account logs it out: signing in again needs the site, also for what is
 * on the device. Resolves with whether to go on.
 */
export async function confirmBeingLockedOut(forceLogout = false): Promise<boolean> {
    if (CoreNetwork.isOnline() || !(forceLogout || endsSession(CoreSites.getCurrentSite()))) {
        return true;
    }

    return promiseWorks(
        CoreDomUtils.showConfirm(
            Translate.instant('core.mainmenu.confirmlogoutoffline'),
            undefined,
            Translate.instant('core.mainmenu.logout'),
        ),
    );
}

/** Whether the site logs users out each time they leave their account. */
function endsSession(site?: CoreSite): boolean {
    return Number(site?.getStoredConfig('tool_mobile_forcelogout')) === 1;
}

export function isSiteLoggedOut(redirectData: SiteRedirectData = {}): boolean {
    const site = CoreSites.getCurrentSite();

    if (!site?.isLoggedOut()) {
        return false;
    }

    CoreEvents.trigger(CoreEvents.SESSION_EXPIRED, { ...redirectData }, site.getId());

    return true;
}

export function checkLogout(): void {
    if (
        !CoreApp.isSSOAuthenticationOngoing() &&
        CoreSites.getCurrentSite()?.isLoggedOut() &&
        CoreNavigator.isCurrent('/login/reconnect')
    ) {
        void CoreSites.logout();
    }
}
