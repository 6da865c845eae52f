import { CoreConstants } from '@core/constants';
import { CoreEvents } from '@core/singletons/events';
import { CoreUtils } from '@core/services/utils/utils';

/** The databases know better, but not yet when the first page has to load. */
const SIGNED_IN_KEY = 'isSignedIn';

/** Loads the page for signing in while the databases open, unless somebody was signed in the last time. */
export function preloadSignInPage(): void {
    CoreEvents.on(CoreEvents.LOGIN, () => localStorage.setItem(SIGNED_IN_KEY, '1'));
    CoreEvents.on(CoreEvents.LOGOUT, () => localStorage.removeItem(SIGNED_IN_KEY));

    if (!localStorage.getItem(SIGNED_IN_KEY)) {
        const page =
            CoreConstants.CONFIG.sites.length === 1
                ? import('../pages/credentials/credentials.routes')
                : import('../pages/site/site');

        // Whoever opens the page is told when it can't be loaded.
        void CoreUtils.ignoreErrors(Promise.all([import('../login.routes'), page]));
    }
}
