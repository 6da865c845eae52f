import { Injectable } from '@angular/core';
import type { NewerWork, WaitingRows } from '@core/classes/outbox/outbox';
import type { CoreOutboxSyncProvider } from '@core/classes/outbox/outbox-sync';
import { getAttemptedTables, hasWaitingRows } from '@core/classes/outbox/rows';
import { CoreCronDelegate, CoreCronDelegateService, type CronHandler } from '@core/services/cron';
import { CoreNetwork } from '@core/services/network';
import { CoreRefusedWork, type RefusedPiece } from '@core/services/refused-work';
import { CoreSites } from '@core/services/sites';
import { CoreSync } from '@core/services/sync';
import { ApplicationInit } from '@core/singletons/angular';
import { CoreEvents } from '@core/singletons/events';
import { makeSingleton } from '@core/singletons/singletons';
import { untilCalm } from '@core/utils/calm';
import { allPromises, ignoreErrors, promiseWorks } from '@core/utils/promises';

/** Sends what a feature has stored of the user's work. */
type WorkSender = Pick<CoreOutboxSyncProvider, 'syncSite' | 'findNewerWork' | 'sendAgain' | 'discard'>;

interface Work {
    rows: WaitingRows[];
    loadSender: () => Promise<WorkSender>;
}

/** Milliseconds between two tries when there is no time to lose, and for how long. */
const URGENT_PAUSE = 2_000;
const URGENT_TIME = 120_000;

/** Sends all work that waits, again and again. It looks into the tables first: where nothing waits, no code is loaded. */
@Injectable({ providedIn: 'root' })
export class CoreOutboxJobService implements CronHandler {
    readonly name = 'CoreOutboxJob';

    /**
     * Milliseconds before each further try. A site that has failed is often back in a moment, and takes the last answers of an
     * exam for no more than a minute. Later the job's turns follow.
     */
    private readonly pauses = [3_000, 5_000, 10_000, 10_000, 10_000, 20_000, 60_000, 120_000];

    private readonly works: Work[] = [];
    private timer?: ReturnType<typeof setTimeout>;

    /** When the next try is due, in milliseconds since the app's start. */
    private next = Infinity;

    /** Until then it tries every few seconds, in milliseconds since the app's start. */
    private urgentUntil = 0;

    register(work: Work): void {
        if (!this.works.length) {
            CoreCronDelegate.register(this);
            // What was held back while somebody edited its item.
            CoreSync.released.subscribe(() => this.sendSoon());
            // Somebody who opens the app for a minute now and then may miss each of the job's turns.
            void this.sendAfterStart();
            // Some work waits for its account: it was signed out, or needs what only its own site brings.
            CoreEvents.on(CoreEvents.LOGIN, () => void this.sendAfterStart());
        }
        this.works.push(work);
    }

    /** Asks the site for newer work that would hold back the refused work. */
    async findNewerWork({ rows }: RefusedPiece, siteId: string): Promise<NewerWork | undefined> {
        return (await this.loadSender(rows[0].source))?.findNewerWork(rows, siteId);
    }

    /**
     * Sends what the site has refused. Resolves with whether it has it now, and rejects when it refuses it again.
     *
     * @param confirmed The newer work that the user has seen and agreed to.
     */
    async sendAgain({ rows }: RefusedPiece, siteId: string, confirmed?: NewerWork): Promise<boolean> {
        const sender = await this.loadSender(rows[0].source);

        return !!(await sender?.sendAgain(rows, siteId, confirmed));
    }

    /** Deletes work that the site has refused, with its files. */
    async discard(work: RefusedPiece, siteId: string): Promise<void> {
        const sender = await this.loadSender(work.source);
        if (!sender) {
            return CoreRefusedWork.forget(work, siteId);
        }

        for (const { source, row } of work.rows) {
            await sender.discard(source, JSON.parse(row) as object, siteId);
        }
    }

    /** Whether something that the user of an account has done waits to be sent. */
    async hasWork(siteId: string): Promise<boolean> {
        const db = await CoreSites.getSiteDb(siteId);
        const places = this.works.flatMap(({ rows }) => rows).filter(({ isNote }) => !isNote);

        return (await Promise.all(places.map(place => hasWaitingRows(db, place)))).includes(true);
    }

    async execute(siteId?: string): Promise<void> {
        try {
            await this.sendAll(siteId);
        } catch (error) {
            // When the connection comes back, a site may still fail for a moment.
            this.sendSoon();

            throw error;
        }
    }

    /** Sends what waits in a moment, and tries again some times when that fails. */
    sendSoon(tries = 0): void {
        const now = performance.now();
        const isUrgent = now < this.urgentUntil;
        const pause = isUrgent ? URGENT_PAUSE : this.pauses.at(tries);

        clearTimeout(this.timer);
        if (pause !== undefined) {
            // A package may save something every second. That puts nothing off.
            this.next = Math.min(this.next, now + pause);
            this.timer = setTimeout(() => void this.tryToSend(isUrgent ? -1 : tries), this.next - now);
        }
    }

    /** For work that the site takes only for a moment, such as the last answers of an exam. */
    sendAtOnce(): void {
        this.urgentUntil = performance.now() + URGENT_TIME;
        this.sendSoon();
    }

    getInterval(): number {
        return CoreCronDelegateService.MIN_INTERVAL;
    }

    /** The first page goes first. */
    private async sendAfterStart(): Promise<void> {
        await ignoreErrors(ApplicationInit.donePromise);
        await untilCalm();
        this.sendSoon();
    }

    private loadSender(table: string): Promise<WorkSender> | undefined {
        return this.works.find(({ rows }) => rows.some(places => places.table === table))?.loadSender();
    }

    private async tryToSend(tries: number): Promise<void> {
        const { timer } = this;
        this.next = Infinity;

        // Whatever waits is sent as soon as there is a connection again. Exams don't wait for Wi-Fi.
        const canSend = CoreNetwork.isOnline() && (tries < 0 || !(await CoreCronDelegate.isWaitingForWifi()));
        if (canSend && !(await promiseWorks(this.sendAll())) && timer === this.timer) {
            this.sendSoon(tries + 1);
        }
    }

    private async sendAll(siteId?: string): Promise<void> {
        const siteIds = siteId ? [siteId] : await CoreSites.getLoggedInSitesIds();

        try {
            await allPromises(siteIds.map(id => this.sendWork(id)));
        } finally {
            // Also of what was refused while another account was in use, or before the app was closed.
            void ignoreErrors(CoreRefusedWork.tell(CoreSites.getCurrentSiteId()));
        }
    }

    private async sendWork(siteId: string): Promise<void> {
        const db = await CoreSites.getSiteDb(siteId);
        // The user may have taken back what the site has got.
        const begun = await getAttemptedTables(db);

        await allPromises(
            this.works.map(async ({ rows, loadSender }) => {
                const waits = await Promise.all(
                    rows.map(async places => begun.includes(places.table) || hasWaitingRows(db, places)),
                );

                if (waits.includes(true)) {
                    // Also what belongs to an item that was sent a minute ago.
                    await (await loadSender()).syncSite(siteId, true);
                }
            }),
        );
    }
}

export const CoreOutboxJob = makeSingleton(CoreOutboxJobService);

/**
 * Has a feature's stored work sent regularly, when there is a connection again, and when the user synchronises an account.
 * Runs when the app starts, so it names tables and loads the rest:
 *
 *     registerOutboxes([{ table: NOTES_TABLE }], async () => (await import('./services/notes-sync')).AddonNotesSync);
 */
export function registerOutboxes(rows: WaitingRows[], loadSender: () => Promise<WorkSender>): void {
    CoreOutboxJob.register({ rows, loadSender });
}
