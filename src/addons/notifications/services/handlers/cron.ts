/*
 * Turns a periodic run into a READ_CRON event for the current site and fetches nothing itself. The
 * main menu handler listens for that event and asks for the number of unread ones.
 */
import { Injectable } from '@angular/core';
import type { CronHandler } from '@core/services/cron';
import { CoreSites } from '@core/services/sites';
import { CoreEvents } from '@core/singletons/events';
import { makeSingleton } from '@core/singletons/singletons';
import { AddonNotificationsEvents } from '../events';

const INTERVAL = 600_000;

/** Has the list and the badge look for new notifications. */
@Injectable({ providedIn: 'root' })
export class AddonNotificationsCronHandlerService implements CronHandler {
    readonly name = 'AddonNotificationsCronHandler';

    execute(siteId?: string): void {
        const usedSiteId = siteId ?? CoreSites.getCurrentSiteId();

        // A run for another site, or with no site at all, ends here without an event.
        if (usedSiteId && CoreSites.isCurrentSite(usedSiteId)) {
            CoreEvents.trigger(AddonNotificationsEvents.READ_CRON, {}, usedSiteId);
        }
    }

    getInterval(): number {
        return INTERVAL;
    }

    isSync(): boolean {
        return false;
    }

    canManualSync(): boolean {
        return true;
    }
}

export const AddonNotificationsCronHandler = makeSingleton(AddonNotificationsCronHandlerService);
