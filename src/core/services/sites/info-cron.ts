import { Injectable } from '@angular/core';
import type { CronHandler } from '@core/services/cron';
import { Sites } from '@core/services/sites/contract';
import { makeSingleton } from '@core/singletons/singletons';
import { allPromises } from '@core/utils/promises';

/** So long after its start, in milliseconds, the app has asked for the current account's by itself. */
const START = 60_000;

/** Keeps what the app knows of the sites up to date, also of those that aren't in use. */
@Injectable({ providedIn: 'root' })
export class CoreSiteInfoCronHandlerService implements CronHandler {
    name = 'CoreSiteInfoCronHandler';

    async execute(siteId?: string, force?: boolean): Promise<void> {
        const siteIds = siteId ? [siteId] : await Sites.getSitesIds();
        const isAskedFor = (id: string): boolean => !force && performance.now() < START && Sites.isCurrentSite(id);

        await allPromises(siteIds.filter(id => !isAskedFor(id)).map(id => Sites.updateSiteInfo(id)));
    }

    getInterval(): number {
        return 10_800_000;
    }

    isSync(): boolean {
        return false;
    }
}

export const CoreSiteInfoCronHandler = makeSingleton(CoreSiteInfoCronHandlerService);
