/*
 * Passes the window to the iframe utilities on iOS if it has `WKUserScript`, and loads their code
 * only then.
 */
import { CorePlatform } from '@core/services/platform';

export default async function injectIOSScripts(): Promise<void> {
    await CorePlatform.ready();

    if (CorePlatform.isIOS() && 'WKUserScript' in window) {
        const { CoreIframeUtils } = await import('@core/services/utils/iframe');
        CoreIframeUtils.injectiOSScripts(window as unknown as Parameters<typeof CoreIframeUtils.injectiOSScripts>[0]);
    }
}
