import { CoreCustomURLSchemes } from '@core/services/urlschemes';
import { CoreEvents } from '@core/singletons/events';
import { openAppAddress } from './initialize-urlscheme';

/** Comes back to the app from a sign-in above it: that browser can't open the app's own addresses. */
export default function prepareInAppBrowser(): void {
    CoreEvents.on(CoreEvents.IAB_LOAD_START, ({ url, browser }) => {
        if (CoreCustomURLSchemes.isCustomURL(url)) {
            browser.close();
            void openAppAddress(url);
        }
    });
}
