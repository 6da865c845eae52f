import { CorePlatform } from '@core/services/platform';
import { CoreIframeUtils } from '@core/services/utils/iframe';

export default async function injectIOSScripts(): Promise<void> {
    await CorePlatform.ready();

    if (CorePlatform.isIOS() && 'WKUserScript' in window) {
        CoreIframeUtils.injectiOSScripts(window as unknown as Parameters<typeof CoreIframeUtils.injectiOSScripts>[0]);
    }
}
