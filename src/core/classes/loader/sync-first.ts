import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { waitBriefly } from '@core/utils/wait-briefly';
import type { LoadOptions } from './loader';

/** Lets what waits on the device go to the site before a page loads. Only who pulls to refresh waits long, and hears of a failure. */
export async function syncFirst(sync: Promise<unknown>, { isRefresh, isQuiet }: LoadOptions): Promise<void> {
    const isWanted = isRefresh && !isQuiet;

    try {
        await (isWanted ? sync : waitBriefly(sync, CoreSites.getCurrentSite()));
    } catch (error) {
        if (isWanted) {
            void CoreDomUtils.showErrorModalDefault(error, 'core.errorsync', true);
        }
    }
}
