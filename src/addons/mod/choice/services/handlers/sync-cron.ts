/*
 * Lets the scheduled sync send the waiting answers of choices, by handing the site and the `force`
 * flag to the sync service.
 */
import { Injectable } from '@angular/core';
import { CoreSyncCronHandlerBase } from '@core/classes/sync-cron-handler';
import { makeSingleton } from '@core/singletons/singletons';

@Injectable({ providedIn: 'root' })
export class AddonModChoiceSyncCronHandlerService extends CoreSyncCronHandlerBase {
    readonly name = 'AddonModChoiceSyncCronHandler';

    protected async sync(siteId?: string, force?: boolean): Promise<void> {
        // Imported here, so that registering the handler doesn't load the sync code.
        const { AddonModChoiceSync } = await import('../choice-sync');
        await AddonModChoiceSync.syncAllChoices(siteId, force);
    }
}

export const AddonModChoiceSyncCronHandler = makeSingleton(AddonModChoiceSyncCronHandlerService);
