import { Injectable } from '@angular/core';
import type { CronHandler } from '@core/services/cron';
import { makeSingleton } from '@core/singletons/singletons';

@Injectable({ providedIn: 'root' })
export class AddonModChoiceSyncCronHandlerService implements CronHandler {
    readonly name = 'AddonModChoiceSyncCronHandler';

    async execute(siteId?: string, force?: boolean): Promise<void> {
        const { AddonModChoiceSync } = await import('../choice-sync');
        await AddonModChoiceSync.syncAllChoices(siteId, force);
    }

    getInterval(): number {
        return 300_000;
    }
}

export const AddonModChoiceSyncCronHandler = makeSingleton(AddonModChoiceSyncCronHandlerService);
