import { CoreNavigator } from '@core/services/navigator';
import { CorePlatform } from '@core/services/platform';
import { CoreSites } from '@core/services/sites';
import { CoreEvents } from '@core/singletons/events';
import { CoreLoginHelper } from './login-helper';
import { getCurrentPage } from './login-helper/redirect';

/** Takes the user to the page that belongs to what has happened to the session. */
export function openPagesOfSession(): void {
    /** Whose pages the app shows. */
    let activeSiteId: string | undefined;
    /** The address that the app starts with belongs to the account that it comes back to. */
    let isStarting = true;

    CoreEvents.on(CoreEvents.LOGIN, ({ siteId }) => {
        activeSiteId = siteId;
        isStarting = false;
    });
    CoreEvents.on(CoreEvents.LOGOUT, ({ isRedirected }) => {
        activeSiteId = undefined;
        isStarting = false;

        if (!isRedirected && !CoreSites.restartsAfterLogout) {
            void CoreNavigator.navigate('/login/sites', { reset: true });
        }
    });

    CoreEvents.on(CoreEvents.SESSION_EXPIRED, ({ siteId, ...redirectData }) => {
        const isOnTheWay = !!redirectData.redirectPath || !!redirectData.urlToOpen;
        const redirect = !isOnTheWay && (isStarting || siteId === activeSiteId) ? getCurrentPage(siteId) : redirectData;

        void CoreNavigator.navigate('/login/reconnect', { params: { siteId, ...redirect }, reset: true });
    });

    CoreEvents.on(CoreEvents.PASSWORD_CHANGE_FORCED, ({ siteId }) => void CoreLoginHelper.passwordChangeForced(siteId));
    CoreEvents.on(CoreEvents.SITE_POLICY_NOT_AGREED, ({ siteId }) => CoreLoginHelper.sitePolicyNotAgreed(siteId));

    CoreEvents.on(CoreEvents.IAB_EXIT, () => CoreLoginHelper.stopWaitingForBrowser());
    CorePlatform.resume.subscribe(() => CoreLoginHelper.stopWaitingForBrowser());
}
