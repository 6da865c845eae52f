import type { CoreSite } from '@core/classes/site/site';
import { CoreApp } from '@core/services/app';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import type { SiteRedirectData } from '@core/services/sites/types';
import { CoreEvents } from '@core/singletons/events';

export function getLogoutLabel(site: CoreSite | undefined = CoreSites.getCurrentSite()): string {
    const endsSession = Number(site?.getStoredConfig('tool_mobile_forcelogout')) === 1;

    return endsSession ? 'core.mainmenu.logout' : 'core.mainmenu.switchaccount';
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
