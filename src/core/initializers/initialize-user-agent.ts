import { NativeHttp } from '@core/native/http';
import { CorePlatform } from '@core/services/platform';

/** Lets sites see the same browser whichever way a request goes. */
export default async function initializeUserAgent(): Promise<void> {
    if (CorePlatform.isMobile()) {
        await CorePlatform.ready();
        NativeHttp.setHeader('*', 'User-Agent', navigator.userAgent);
    }
}
