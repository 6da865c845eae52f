import { CoreConstants } from '@core/constants';
import { CoreEvents } from '@core/singletons/events';
import { CoreUtils } from '@core/services/utils/utils';
import { CoreFeatures } from '@core/utils/feature';

/** The databases know better, but not yet when the first page has to load. */
const SIGNED_IN_KEY = 'isSignedIn';

/** Loads what the first page needs while the databases open: the one for signing in, or all that belongs to an account. */
export function preloadFirstPage(): void {
    CoreEvents.on(CoreEvents.LOGIN, () => localStorage.setItem(SIGNED_IN_KEY, '1'));
    CoreEvents.on(CoreEvents.LOGOUT, () => localStorage.removeItem(SIGNED_IN_KEY));

    // Whoever needs it is told when it can't be loaded.
    if (localStorage.getItem(SIGNED_IN_KEY)) {
        void CoreUtils.ignoreErrors(CoreFeatures.register());
    } else {
        const page =
            CoreConstants.CONFIG.sites.length === 1
                ? import('../pages/credentials/credentials.routes')
                : import('../pages/site/site');

        void CoreUtils.ignoreErrors(Promise.all([import('../login.routes'), page]));
    }
}
