import { Injectable } from '@angular/core';
import type { CronHandler } from '@core/services/cron';
import { makeSingleton } from '@core/singletons/singletons';

@Injectable({ providedIn: 'root' })
export class CoreUserSyncCronHandlerService implements CronHandler {
    readonly name = 'CoreUserSyncCronHandler';

    async execute(siteId?: string): Promise<void> {
        const { CoreUserSync } = await import('../user-sync');
        await CoreUserSync.syncPreferences(siteId);
    }

    getInterval(): number {
        return 300_000;
    }
}

export const CoreUserSyncCronHandler = makeSingleton(CoreUserSyncCronHandlerService);
