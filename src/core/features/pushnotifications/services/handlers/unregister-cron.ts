/*
 * Lets the app's cron service repeat the device removals that sites could not be told of; the
 * handler keeps no state of its own and passes the optional site id on unchanged.
 */
import { Injectable } from '@angular/core';
import type { CronHandler } from '@core/services/cron';
import { makeSingleton } from '@core/singletons/singletons';

/** Tells sites later that a phone has gone, when they could not be reached. */
@Injectable({ providedIn: 'root' })
export class CorePushNotificationsUnregisterCronHandlerService implements CronHandler {
    readonly name = 'CorePushNotificationsUnregisterCronHandler';

    async execute(siteId?: string): Promise<void> {
        // Loaded when the job runs, so importing this handler doesn't load the push service with
        // it.
        const { CorePushNotifications } = await import('../pushnotifications');

        await CorePushNotifications.retryUnregisters(siteId);
    }

    getInterval(): number {
        return 300_000;
    }
}

export const CorePushNotificationsUnregisterCronHandler = makeSingleton(
    CorePushNotificationsUnregisterCronHandlerService,
);
