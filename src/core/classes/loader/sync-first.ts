import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { ignoreErrors } from '@core/utils/promises';
import { waitBriefly } from '@core/utils/wait-briefly';
import type { LoadOptions } from './loader';

/**
 * Gives offline work time to reach the site before a page loads. A manual refresh waits for the whole sync and shows
 * its error. An ordinary load waits only briefly. A background load doesn't wait at all, because the user has usually
 * just written something and expects to see it.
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
