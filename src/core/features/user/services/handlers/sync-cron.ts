import { Injectable } from '@angular/core';
import type { CronHandler } from '@core/services/cron';
import { makeSingleton } from '@core/singletons/singletons';
import { CoreUserSync } from '../user-sync';

@Injectable({ providedIn: 'root' })
export class CoreUserSyncCronHandlerService implements CronHandler {
    readonly name = 'CoreUserSyncCronHandler';

    execute(siteId?: string): Promise<void> {
        return CoreUserSync.syncPreferences(siteId);
    }

    getInterval(): number {
        return 300_000;
    }
}

export const CoreUserSyncCronHandler = makeSingleton(CoreUserSyncCronHandlerService);
