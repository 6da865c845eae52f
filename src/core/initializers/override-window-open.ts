import { InAppBrowser } from '@core/native/in-app-browser';
import { CorePlatform } from '@core/services/platform';

/** What opens a window on a phone opens a browser above the app. */
export default async function overrideWindowOpen(): Promise<void> {
    await CorePlatform.ready();

    if (CorePlatform.isMobile()) {
        window.open = (url, target, features) => {
            InAppBrowser.create(String(url ?? ''), target, features);

            return null;
        };
    }
}
