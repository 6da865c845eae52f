import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import { CoreTextUtils } from '@core/services/utils/text';
import { CoreWS } from '@core/services/ws';
import { Translate } from '@core/singletons/translate';
import type { SiteClock } from '@core/utils/site-clock';
import { ignoreRefusal, isGoneFromSite, isPassingTrouble } from '@core/utils/site-refusals';
import type { CoreSyncBaseProvider } from '../base-sync';
import { CoreNetworkError } from '../errors/networkerror';
import { CoreSiteError } from '../errors/siteerror';
import type { CoreSite } from '../site/site';
import { CoreNewerVersionError, CoreOutdatedWorkError, type Outbox, type SyncResult } from './outbox';
import {
    deleteSendAttempt,
    followsVersions,
    getAge,
    getAttemptedRows,
    getOtherVersions,
    getSendAttempts,
    getSentIds,
    isSameRow,
    isWaiting,
    recordSendAttempt,
    type SendAttempt,
} from './rows';
import { findNewerWork } from './versions';
import { getName, isOwn, type WaitingRow } from './waiting-row';

/**
 * Milliseconds for which the site may still be processing a request that has ended without a response: by its timeout, a
 * restart of the app or a change of the connection. Few servers allow much more.
 */
const PROCESSING_TIME = 30_000;

/** Milliseconds after which a request from before a restart is over in any case. Large files take minutes. */
const LONGEST_REQUEST = 600_000;

/**
 * Sends rows so that the site ends up with exactly what the user left on the device. For an outbox with `isOnSite`, a send
 * attempt is recorded before each request. These records resolve three cases later:
 *
 * - The acknowledgement was lost. The row is looked up on the site before it is sent again.
 * - The user edited the row after it was sent. The site's record is updated, so that no second one is created.
 * - The user took the row back, that is, deleted it after it was sent. The site's record is deleted too.
 */
export class SendAttempts<Result extends SyncResult> {
    /** When requests have failed, in milliseconds since the app's start, by their rows in JSON. */
    private readonly failures = new Map<string, { time: number; isTimeout: boolean }>();

    /** @param sync Stores the warning about a row that could not be taken back. */
    constructor(
        private readonly sync: Pick<
            CoreSyncBaseProvider<Result>,
            'createBlockedError' | 'getSyncWarnings' | 'setSyncWarnings'
        >,
    ) {}

    /**
     * Sends a row, unless an earlier send attempt has reached the site. If the site has an earlier version of the row, that
     * record is updated instead.
     *
     * Rejects with a `CoreOutdatedWorkError` if the site has newer work.
     */
    async sendUnlessOnSite(waiting: WaitingRow<Result>, siteId: string): Promise<Partial<Result> | void> {
        const { outbox, row } = waiting;
        const site = await CoreSites.getSite(siteId);
        const found = await this.findSentBefore(waiting, siteId);
        const others = hasFunction(site, outbox.changeFunction)
            ? await getOtherVersions(site.getDb(), outbox, row)
            : [];

        // The site has this row. But if other versions were sent too, one of them may have overwritten it since.
        if (found && !(found.newId && others.length)) {
            return found;
        }

        const id = found?.newId ?? (await this.findVersion(waiting, others, siteId));
        if (!CoreNetwork.isOnline()) {
            // Fail before recording a send attempt, which would delay the retry of a request that was never made.
            throw new CoreNetworkError();
        }

        const compare = async (): Promise<void> => {
            const newerWork = await findNewerWork(outbox, row, siteId);
            if (newerWork) {
                throw newerWork.onSite === undefined
                    ? new CoreOutdatedWorkError(newerWork.reason)
                    : new CoreNewerVersionError(newerWork);
            }
        };
        await compare();
        if (outbox.isOnSite) {
            await recordSendAttempt(site.getDb(), outbox, row, site.clock);
        }

        const start = performance.now();
        try {
            return id
                ? ({ ...(await outbox.change?.(row, siteId, id)), newId: id } as Partial<Result>)
                : await outbox.send(row, siteId, compare);
        } catch (error) {
            const time = performance.now();
            this.failures.set(JSON.stringify(row), { time, isTimeout: time - start >= CoreWS.getRequestTimeout() });

            throw error;
        }
    }

    /**
     * Looks on the site for a row that has a send attempt. The site has the row if only the acknowledgement was lost,
     * or if the browser sent the request twice. Resolves with undefined if the row isn't found.
     */
    async findOnSite({ outbox, row, item }: WaitingRow<Result>, siteId: string): Promise<Partial<Result> | undefined> {
        const db = await CoreSites.getSiteDb(siteId);
        const attempt = await this.getSendAttempt(outbox, row, siteId);
        if (!attempt || attempt.newId) {
            return attempt && ({ newId: attempt.newId } as Partial<Result>);
        }

        const { lastId, since } = await getSentIds(db, outbox, String(item.syncId));
        const isGone = !(await isWaiting(db, outbox, row));
        // If the site refuses the lookup, the row counts as not found. That is not a refusal of the row.
        const ask = (id: number): Promise<boolean | number | undefined> =>
            ignoreRefusal(outbox.isOnSite?.(row, siteId, id, attempt.time / 1000, isGone));
        let found = await ask(lastId);

        // Skip records with the same content that the site has acknowledged for other rows.
        while (typeof found === 'number' && since.includes(found)) {
            found = await ask(found);
        }

        return found ? ((typeof found === 'number' ? { newId: found } : {}) as Partial<Result>) : undefined;
    }

    /** Returns the rows that the site may already have, because they or their earlier versions have a send attempt. */
    async filterAttempted(
        outbox: Outbox<object, Result>,
        rows: WaitingRow<Result>[],
        siteId: string,
    ): Promise<WaitingRow<Result>[]> {
        const attempted = outbox.isOnSite ? await getAttemptedRows(await CoreSites.getSiteDb(siteId), outbox) : [];

        return rows.filter(({ row }) =>
            attempted.some(earlier => isSameRow(earlier, row) || outbox.isVersionOf?.(row, earlier)),
        );
    }

    /** Returns the rows that the user has deleted but that still have a send attempt, so the site may have them. */
    async getTakenBack(outboxes: readonly Outbox<never, Result>[], siteId: string): Promise<WaitingRow<Result>[]> {
        const site = await CoreSites.getSite(siteId);
        const lists = await Promise.all(
            (outboxes as readonly Outbox<object, Result>[]).filter(followsVersions).map(async outbox => {
                const attempted = await getSendAttempts(site.getDb(), outbox);
                const rows = attempted.length ? await site.getDb().getAllRecords<object>(outbox.table) : [];

                return attempted
                    .filter(({ row }) => !rows.some(other => isSameRow(row, other) || outbox.isVersionOf?.(other, row)))
                    .map(({ row }) => ({ outbox, row, item: outbox.getItem(row) }));
            }),
        );

        return lists.flat().filter(({ item }) => isOwn(item, site));
    }

    /** Deletes rows from `getTakenBack` on the site too. A row that fails is retried by the next sync. */
    async takeBackAll(rows: WaitingRow<Result>[], siteId: string): Promise<void> {
        for (const waiting of rows) {
            try {
                await this.takeBackOne(waiting, siteId);
            } catch (error) {
                if (isUnreachable(error)) {
                    return;
                }
            }
        }
    }

    /** Like `findOnSite`, but rejects if the row isn't found and its request may still be running on the site. */
    private async findSentBefore(waiting: WaitingRow<Result>, siteId: string): Promise<Partial<Result> | undefined> {
        const attempt = await this.getSendAttempt(waiting.outbox, waiting.row, siteId);
        const found = attempt && (await this.findOnSite(waiting, siteId));

        // The response to the lookup has just set the site's clock.
        if (attempt && !found && this.mayStillArrive(attempt, (await CoreSites.getSite(siteId)).clock)) {
            throw this.sync.createBlockedError();
        }

        return found;
    }

    private mayStillArrive(attempt: SendAttempt, clock: SiteClock): boolean {
        const { row, start, sentAt = 0 } = attempt;
        const now = performance.now();
        if (start !== performance.timeOrigin) {
            // The request ended with the previous run of the app, at the latest.
            return getAge(attempt, clock) < LONGEST_REQUEST && now < PROCESSING_TIME;
        }

        const failure = this.failures.get(JSON.stringify(row));

        // Later changes of the connection don't matter: on an unsteady line, the row would never be sent.
        return (
            !!failure &&
            now - failure.time < PROCESSING_TIME &&
            (failure.isTimeout || CoreNetwork.hasChanged(now - sentAt))
        );
    }

    private async getSendAttempt(
        outbox: Outbox<object, Result>,
        row: object,
        siteId: string,
    ): Promise<SendAttempt | undefined> {
        const site = await CoreSites.getSite(siteId);
        const attempted = outbox.isOnSite ? await getSendAttempts(site.getDb(), outbox) : [];
        const attempt = attempted.find(other => isSameRow(other.row, row));

        // Earlier versions of the app recorded the device's time. Convert it to the site's time.
        return attempt && !attempt.start && !attempt.newId
            ? { ...attempt, time: attempt.time - Date.now() + site.clock.now() }
            : attempt;
    }

    /** Returns the id under which the site has an earlier version of the row. */
    private async findVersion(
        { outbox, item }: WaitingRow<Result>,
        versions: SendAttempt[],
        siteId: string,
    ): Promise<number | undefined> {
        for (const { row } of versions) {
            const found = await this.findSentBefore({ outbox, row, item }, siteId);
            if (found?.newId) {
                return found.newId;
            }
        }

        return undefined;
    }

    private async takeBackOne(waiting: WaitingRow<Result>, siteId: string): Promise<void> {
        const { outbox, row, item } = waiting;
        const site = await CoreSites.getSite(siteId);
        const attempt = await this.getSendAttempt(outbox, row, siteId);

        // Ignore send attempts from earlier versions of the app, which have neither field. Those were also left behind
        // when a row was edited and sent again, so they don't prove that the user deleted it.
        if ((attempt?.start ?? attempt?.newId) && outbox.takeBack) {
            const found = await this.findSentBefore(waiting, siteId);

            if (found?.newId && !(await this.tryToTakeBack(outbox, row, site, found.newId))) {
                const name = CoreTextUtils.escapeHTML(await getName(item, siteId));
                const warning = Translate.instant('core.worknottakenback', { name });
                const others = await this.sync.getSyncWarnings(item.syncId, siteId);
                await this.sync.setSyncWarnings(item.syncId, [...others, warning], siteId);
            }
        }
        await deleteSendAttempt(site.getDb(), outbox, row);
    }

    /**
     * Deletes the site's record. Resolves with false if the site doesn't allow that, and rejects on a temporary error.
     */
    private async tryToTakeBack(
        outbox: Outbox<object, Result>,
        row: object,
        site: CoreSite,
        id: number,
    ): Promise<boolean> {
        if (!hasFunction(site, outbox.takeBackFunction)) {
            return false;
        }

        try {
            await outbox.takeBack?.(row, site.getId(), id);

            return true;
        } catch (error) {
            if (isPassingTrouble(error)) {
                throw error;
            }

            return isGoneFromSite(error);
        }
    }
}

/** Whether the error means that the site can't be reached, so that further requests would fail too. */
export const isUnreachable = (error: unknown): boolean =>
    error instanceof CoreNetworkError || (error instanceof CoreSiteError && !error.errorcode);

const hasFunction = (site: CoreSite, name?: string): boolean => !name || site.wsAvailable(name);
