import { CoreCustomURLSchemes, type CoreCustomURLSchemesHandleError } from '@core/services/urlschemes';
import { NgZone } from '@core/singletons/angular';
import { CoreEvents } from '@core/singletons/events';

/** Phones can tell twice that they have opened the app with an address. */
const REPEAT_TIME = 3000;

/** Takes the addresses of the app's own scheme that other apps open. */
export default function initializeURLScheme(): void {
    const lastUrls: Record<string, number> = {};

    Object.assign(window, {
        handleOpenURL: (url: string) =>
            NgZone.run(async () => {
                if (Date.now() - (lastUrls[url] ?? 0) < REPEAT_TIME || !CoreCustomURLSchemes.isCustomURL(url)) {
                    return;
                }

                lastUrls[url] = Date.now();
                CoreEvents.trigger(CoreEvents.APP_LAUNCHED_URL, { url });

                try {
                    await CoreCustomURLSchemes.handleCustomURL(url);
                } catch (error) {
                    CoreCustomURLSchemes.treatHandleCustomURLError(error as CoreCustomURLSchemesHandleError);
                }
            }),
    });
}
