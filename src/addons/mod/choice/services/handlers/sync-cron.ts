import { Injectable } from '@angular/core';
import type { CronHandler } from '@core/services/cron';
import { makeSingleton } from '@core/singletons/singletons';
import { AddonModChoiceSync } from '../choice-sync';

@Injectable({ providedIn: 'root' })
export class AddonModChoiceSyncCronHandlerService implements CronHandler {
    readonly name = 'AddonModChoiceSyncCronHandler';

    execute(siteId?: string, force?: boolean): Promise<void> {
        return AddonModChoiceSync.syncAllChoices(siteId, force);
    }

    getInterval(): number {
        return AddonModChoiceSync.syncInterval;
    }
}

export const AddonModChoiceSyncCronHandler = makeSingleton(AddonModChoiceSyncCronHandlerService);
