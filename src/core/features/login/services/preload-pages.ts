import { CoreConstants } from '@core/constants';
import { CoreEvents } from '@core/singletons/events';
import { beginStart } from '@core/utils/calm';
import { CoreFeatures } from '@core/utils/feature';
import { ignoreErrors } from '@core/utils/promises';

/** The databases know better, but not yet when the first page has to load. */
const SIGNED_IN_KEY = 'isSignedIn';

/** Loads what the first page needs while the databases open, as far as it doesn't come with the app's own script. */
export function preloadFirstPage(): void {
    CoreEvents.on(CoreEvents.LOGIN, () => localStorage.setItem(SIGNED_IN_KEY, '1'));
    CoreEvents.on(CoreEvents.LOGOUT, () => localStorage.removeItem(SIGNED_IN_KEY));

    // Whoever needs it is told when it can't be loaded.
    if (localStorage.getItem(SIGNED_IN_KEY)) {
        beginStart();
        void ignoreErrors(CoreFeatures.register());
    } else if (CoreConstants.CONFIG.sites.length !== 1) {
        void ignoreErrors(import('../pages/site/site'));
    }
}
