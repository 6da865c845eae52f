import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { ignoreErrors } from '@core/utils/promises';
import { waitBriefly } from '@core/utils/wait-briefly';
import type { LoadOptions } from './loader';

/**
 * Lets what waits on the device go to the site before a page loads. Only who pulls to refresh waits long, and hears of a failure.
 * What the app loads by itself comes at once: somebody has just written something, and looks for it.
 */
export async function syncFirst(sync: Promise<unknown>, { isRefresh, isQuiet }: LoadOptions): Promise<void> {
    if (isQuiet) {
        void ignoreErrors(sync);

        return;
    }

    try {
        await (isRefresh ? sync : waitBriefly(sync, CoreSites.getCurrentSite()));
    } catch (error) {
        if (isRefresh) {
            void CoreDomUtils.showErrorModalDefault(error, 'core.errorsync', true);
        }
    }
}
