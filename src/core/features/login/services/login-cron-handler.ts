import { Injectable } from '@angular/core';
import { ReadingStrategy } from '@core/classes/site/types';
import type { CronHandler } from '@core/services/cron';
import { CoreSites } from '@core/services/sites';
import { makeSingleton } from '@core/singletons/singletons';
import { ignoreErrors } from '@core/utils/promises';

/** Finds out when a site stops accepting this version of the app while somebody is signed in. */
@Injectable({ providedIn: 'root' })
export class CoreLoginCronHandlerService implements CronHandler {
    name = 'CoreLoginCronHandler';

    async execute(siteId = CoreSites.getCurrentSiteId()): Promise<void> {
        if (!siteId) {
            return;
        }

        const site = await CoreSites.getSite(siteId);
        const config = await ignoreErrors(site.getPublicConfig({ readingStrategy: ReadingStrategy.ONLY_NETWORK }));

        // Its dialog may stay open for long.
        void ignoreErrors(CoreSites.checkApplication(config));
    }

    isSync(): boolean {
        return true;
    }
}

export const CoreLoginCronHandler = makeSingleton(CoreLoginCronHandlerService);
