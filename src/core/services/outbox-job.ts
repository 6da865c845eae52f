import { Injectable } from '@angular/core';
import type { WaitingRows } from '@core/classes/outbox/outbox';
import { hasWaitingRows } from '@core/classes/outbox/rows';
import { CoreCronDelegate, CoreCronDelegateService, type CronHandler } from '@core/services/cron';
import { CoreSites } from '@core/services/sites';
import { makeSingleton } from '@core/singletons/singletons';
import { allPromises } from '@core/utils/promises';

/** Sends what a feature has stored of the user's work. */
interface WorkSender {
    syncSite(siteId: string, force?: boolean): Promise<unknown>;
}

interface Work {
    rows: WaitingRows[];
    loadSender: () => Promise<WorkSender>;
}

/** Sends all work that waits, again and again. It looks into the tables first: where nothing waits, no code is loaded. */
@Injectable({ providedIn: 'root' })
export class CoreOutboxJobService implements CronHandler {
    readonly name = 'CoreOutboxJob';

    private readonly works: Work[] = [];

    register(work: Work): void {
        this.works.push(work);
        // Further ones are ignored.
        CoreCronDelegate.register(this);
    }

    async execute(siteId?: string, force?: boolean): Promise<void> {
        const siteIds = siteId ? [siteId] : await CoreSites.getLoggedInSitesIds();

        await allPromises(siteIds.map(id => this.sendWork(id, !!force)));
    }

    getInterval(): number {
        return CoreCronDelegateService.MIN_INTERVAL;
    }

    private async sendWork(siteId: string, force: boolean): Promise<void> {
        const db = await CoreSites.getSiteDb(siteId);

        await allPromises(
            this.works.map(async ({ rows, loadSender }) => {
                const waits = await Promise.all(rows.map(places => hasWaitingRows(db, places)));

                if (waits.includes(true)) {
                    await (await loadSender()).syncSite(siteId, force);
                }
            }),
        );
    }
}

const CoreOutboxJob = makeSingleton(CoreOutboxJobService);

/**
 * Has a feature's stored work sent regularly, when there is a connection again, and when the user synchronises an account.
 * Runs when the app starts, so it names tables and loads the rest:
 *
 *     registerOutboxes([{ table: NOTES_TABLE }], async () => (await import('./services/notes-sync')).AddonNotesSync);
 */
export function registerOutboxes(rows: WaitingRows[], loadSender: () => Promise<WorkSender>): void {
    CoreOutboxJob.register({ rows, loadSender });
}
