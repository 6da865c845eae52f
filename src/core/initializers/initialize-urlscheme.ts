import { CoreCustomURLSchemes, type CoreCustomURLSchemesHandleError } from '@core/services/urlschemes';
import { ApplicationInit, NgZone } from '@core/singletons/angular';
import { CoreEvents } from '@core/singletons/events';

/** Phones can tell twice that they have opened the app with an address. */
const REPEAT_TIME = 3000;

/** When each address was opened, in milliseconds since the app's start: the device's clock may be set back. */
const lastUrls = new Map<string, number>();

/** Takes the addresses of the app's own scheme that other apps open. */
export default function initializeURLScheme(): void {
    Object.assign(window, { handleOpenURL: openAppAddress });
}

/** Resolves when the user is where the address leads, or knows why not. */
export function openAppAddress(url: string): Promise<void> {
    return NgZone.run(async () => {
        const now = performance.now();
        if (now - (lastUrls.get(url) ?? -Infinity) < REPEAT_TIME || !CoreCustomURLSchemes.isCustomURL(url)) {
            return;
        }

        lastUrls.set(url, now);
        CoreEvents.trigger(CoreEvents.APP_LAUNCHED_URL, { url });

        // The address may have started the app, which would go back to the last account over the one of the address.
        await ApplicationInit.donePromise;

        try {
            await CoreCustomURLSchemes.handleCustomURL(url);
        } catch (error) {
            CoreCustomURLSchemes.treatHandleCustomURLError(error as CoreCustomURLSchemesHandleError);
        }
    });
}
