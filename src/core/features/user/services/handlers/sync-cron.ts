/*
 * Has the user preferences of a site synchronised when the base class calls sync, and passes the
 * site id on as it came, undefined included.
 */
import { Injectable } from '@angular/core';
import { CoreSyncCronHandlerBase } from '@core/classes/sync-cron-handler';
import { makeSingleton } from '@core/singletons/singletons';

@Injectable({ providedIn: 'root' })
export class CoreUserSyncCronHandlerService extends CoreSyncCronHandlerBase {
    readonly name = 'CoreUserSyncCronHandler';

    protected async sync(siteId?: string): Promise<void> {
        // This handler doesn't load the sync code until a run needs it.
        const { CoreUserSync } = await import('../user-sync');
        await CoreUserSync.syncPreferences(siteId);
    }
}

export const CoreUserSyncCronHandler = makeSingleton(CoreUserSyncCronHandlerService);
