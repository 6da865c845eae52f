import { CoreFile } from '@core/services/file';
import { CoreNetwork } from '@core/services/network';
import { CoreOutboxJob } from '@core/services/outbox-job';
import { CoreRefusedWork, type RefusedRow, type RefusedWork } from '@core/services/refused-work';
import { CoreSites } from '@core/services/sites';
import { CoreSync } from '@core/services/sync';
import { CoreEvents } from '@core/singletons/events';
import { getErrorMessageFromError } from '@core/utils/error-texts';
import { allPromises, ignoreErrors, promiseWorks } from '@core/utils/promises';
import { isGoneFromSite, isPassingTrouble, isRefusedBySite } from '@core/utils/site-refusals';
import { CoreSyncBaseProvider } from '../base-sync';
import { CoreCanceledError } from '../errors/cancelederror';
import { CoreNetworkError } from '../errors/networkerror';
import type { CoreSite } from '../site/site';
import { ReadingStrategy } from '../site/types';
import { Delivery } from './delivery';
import {
    CoreNewerVersionError,
    CoreOutdatedWorkError,
    type NewerWork,
    type Outbox,
    type OutboxItem,
    type SyncResult,
} from './outbox';
import {
    acceptVersion,
    deleteSupersededAttempts,
    followsVersions,
    getWaitingRows,
    isSameRow,
    isWaiting,
    markAsRefused,
    settleRow,
} from './rows';
import { isUnreachable, SendAttempts } from './send-attempts';
import { inTurn } from './turns';
import { findNewerWork, rememberMadeVersion } from './versions';
import { belongsTo, getName, getTarget, getText, isOwn, type WaitingRow } from './waiting-row';

/** Work whose deadline is less than this many seconds away is retried every few seconds. */
const DEADLINE_WINDOW = 600;

/** The result of an outbox's `send`, or undefined if the row is sent later. */
type Outcome<Result> = Partial<Result> | undefined;

declare module '@core/singletons/events' {
    interface CoreEventsData {
        /** The content of a form has been stored as work, so it is no longer a draft. */
        work_stored: { siteId: string };
    }
}

/**
 * Sends the user's work to the site. Work is first stored as a row, and `deliver` tries to send it at once. If that
 * fails, the background job sends it later. A row is deleted when the site has accepted it. A refused row stays in its
 * table, where its form finds it, and isn't sent again until the user asks for that. `CoreRefusedWork` keeps the
 * reason.
 *
 * A subclass lists its `outboxes` and is registered with `registerOutboxes`.
 */
export class CoreOutboxSyncProvider<Result extends SyncResult = SyncResult> extends CoreSyncBaseProvider<Result> {
    /** The rows of an item are sent outbox by outbox, in this order. */
    protected readonly outboxes: readonly Outbox<never, Result>[] = [];

    /**
     * The event that is triggered when a sync has changed an item, unless callers of `deliver` were still waiting for
     * all of its rows. It carries the item's `event` data, its `syncId` and the result.
     */
    readonly syncedEvent?: string;

    /** The component name under which screens block items. Defaults to the service's own. */
    protected readonly blockedComponent?: string;

    private readonly deliveries = new Set<Delivery>();

    /** Running syncs that have read all rows of their item, and read no more. */
    private readonly endingSyncs = new Set<string>();
    private readonly sendAttempts = new SendAttempts<Result>(this);

    /**
     * Tries to send a row that has just been stored. Waits only a few seconds: a slow request continues in the
     * background.
     *
     * @returns Whether the site has accepted the row. If not, the row is sent later. Rejects if the site has refused
     * the row: the caller must then show the reason, and the user finds the work in its form.
     */
    async deliver<Row extends object>(outbox: Outbox<Row, Result>, row: Row, siteId?: string): Promise<boolean> {
        return !!(await this.deliverForAnswer(outbox, row, siteId));
    }

    /**
     * Like `deliver`, for callers that need data from the site's response.
     *
     * @returns The result of the outbox's `send`, or undefined if the row is sent later.
     */
    async deliverForAnswer<Row extends object>(
        outbox: Outbox<Row, Result>,
        row: Row,
        siteId = CoreSites.getCurrentSiteId(),
    ): Promise<Partial<Result> | undefined> {
        CoreEvents.trigger('work_stored', {}, siteId);
        // Saving a refused row is the user's request to send it again.
        await CoreRefusedWork.allow(outbox.table, row, siteId);

        const send = async (): Promise<Outcome<Result>[]> => [
            await this.startDelivery(outbox, row, siteId, outbox.hasDraft),
        ];

        return (await this.sendOrAsk(send, siteId, true)).at(-1);
    }

    /**
     * Sends rows whose user is waiting. If the site has newer work, the user compares both and decides. A decision holds for the
     * version that was shown: if the site has yet another one by then, the user is asked again.
     *
     * @param isNew Whether the user has just saved or done this, rather than sending refused work again.
     */
    private async sendOrAsk(
        send: () => Promise<Outcome<Result>[]>,
        siteId: string,
        isNew: boolean,
    ): Promise<Outcome<Result>[]> {
        try {
            return await send();
        } catch (error) {
            if (!(error instanceof CoreNewerVersionError)) {
                throw error;
            }

            const { newer } = error;
            const held = await CoreRefusedWork.getAll(siteId, { component: this.component });
            const work = held.find(({ rows }) => rows.some(({ row }) => row === newer.row));
            const { askToReplace } = await import('@core/components/newer-version/newer-version');
            if (work && (await askToReplace(newer, work.label ?? '', isNew))) {
                return this.sendOrAsk(() => this.startAgain(work.rows, siteId, newer), siteId, isNew);
            }
            // What the user has written stays on the device, unless its form has it. An action that they no longer want is
            // forgotten.
            const isForgotten =
                (newer.own === undefined && !newer.isKept) || (work && this.getOutbox(work.source).hasDraft);
            if (work && isNew && isForgotten) {
                await this.discard(work.source, JSON.parse(newer.row) as object, siteId);
            }

            throw new CoreCanceledError();
        }
    }

    /** Starts a sync for a row and waits a short time for the outcome. */
    private async startDelivery<Row extends object>(
        outbox: Outbox<Row, Result>,
        row: Row,
        siteId: string,
        isInForm = false,
    ): Promise<Partial<Result> | undefined> {
        if (!CoreNetwork.isOnline()) {
            return undefined;
        }

        const { syncId } = outbox.getItem(row);
        const delivery = new Delivery(siteId, syncId, outbox.table, row, isInForm);
        const send = async (): Promise<void> => {
            // A sync that is already running may or may not include this row.
            await this.waitForSync(syncId, siteId);
            if (!delivery.isTried) {
                await this.syncItem(syncId, siteId);
            }
        };

        this.deliveries.add(delivery);
        void promiseWorks(send()).then(isDone => {
            this.deliveries.delete(delivery);
            delivery.end();
            if (!isDone) {
                CoreOutboxJob.sendSoon();
            }
        });

        return (await delivery.getResult(await CoreSites.getSite(siteId))) ? delivery.outcome : undefined;
    }

    /** Sends the waiting rows of an item. Rejects if a row can't be sent now, or if the item is being edited. */
    async syncItem(syncId: string | number, siteId = CoreSites.getCurrentSiteId()): Promise<Result> {
        const key = getSyncKey(syncId, siteId);
        const ongoing = this.getOngoingSync(syncId, siteId);

        if (ongoing) {
            if (!this.endingSyncs.has(key)) {
                return ongoing;
            }
            // It would leave out a row that was stored a moment ago.
            await ignoreErrors(ongoing);

            return this.syncItem(syncId, siteId);
        }
        // A row that the user has just saved is sent even while its item is blocked.
        if (this.isBlocked(syncId, siteId) && !this.getDeliveries(syncId, siteId).length) {
            this.logger.debug(`'${syncId}' is being edited: it is sent later.`);

            throw this.createBlockedError();
        }

        const sync = this.performSync(syncId, siteId).finally(() => this.endingSyncs.delete(key));

        return this.addOngoingSync(syncId, sync, siteId);
    }

    /** Like `syncItem`, but resolves with undefined if the item was synchronised a short time ago. */
    async syncItemIfNeeded(syncId: string | number, siteId?: string): Promise<Result | undefined> {
        return (await this.isSyncNeeded(syncId, siteId)) ? this.syncItem(syncId, siteId) : undefined;
    }

    /** Sends all waiting rows of an account, except those of items that are being edited. */
    async syncSite(siteId: string, force = false): Promise<void> {
        const db = await CoreSites.getSiteDb(siteId);
        await db.executeBatch(this.outboxes.filter(outbox => !followsVersions(outbox)).map(deleteSupersededAttempts));

        const rows = [
            ...(await this.getRows(siteId)),
            ...(await this.sendAttempts.getTakenBack(this.outboxes, siteId)),
        ];
        const syncIds = new Set(rows.map(({ item }) => item.syncId));

        await allPromises(
            [...syncIds]
                .filter(syncId => !this.isBlocked(syncId, siteId))
                .map(syncId => (force ? this.syncItem(syncId, siteId) : this.syncItemIfNeeded(syncId, siteId))),
        );
    }

    async hasWork(syncId: string | number, siteId = CoreSites.getCurrentSiteId()): Promise<boolean> {
        return (await this.getRows(siteId)).some(({ item }) => belongsTo(item, syncId));
    }

    /** Asks the site for newer work that the refused rows would replace or act on. Resolves with the first conflict. */
    async findNewerWork(refused: RefusedRow[], siteId: string): Promise<NewerWork | undefined> {
        for (const { source, row } of refused) {
            const newer = await findNewerWork(this.getOutbox(source), JSON.parse(row) as object, siteId);
            if (newer) {
                return newer;
            }
        }

        return undefined;
    }

    /**
     * Sends refused rows of one item again, in their original order. Resolves and rejects like `deliver`.
     *
     * @param confirmed The newer work that the user has seen and agreed to. It holds for no other row and no other version.
     */
    async sendAgain(refused: RefusedRow[], siteId: string, confirmed?: NewerWork): Promise<boolean> {
        try {
            const outcomes = await this.sendOrAsk(() => this.startAgain(refused, siteId, confirmed), siteId, false);

            return outcomes.every(Boolean);
        } finally {
            const [{ source, row }] = refused;
            const item = this.getOutbox(source).getItem(JSON.parse(row) as object);
            this.triggerSyncedEvent(item, { updated: true, warnings: [] } as unknown as Result, siteId);
        }
    }

    private async startAgain(refused: RefusedRow[], siteId: string, confirmed?: NewerWork): Promise<Outcome<Result>[]> {
        const rows: { outbox: Outbox<object, Result>; row: object }[] = [];

        // Clear all refusals before sending anything, so that the rows keep their order.
        for (const { source, row } of refused) {
            const outbox = this.getOutbox(source);
            const stored = JSON.parse(row) as object;
            await CoreRefusedWork.allow(source, stored, siteId);
            rows.push({
                outbox,
                row:
                    row === confirmed?.row
                        ? await acceptVersion(await CoreSites.getSiteDb(siteId), outbox, stored, confirmed)
                        : stored,
            });
        }

        const outcomes = rows.map(({ outbox, row }) => this.startDelivery(outbox, row, siteId));
        await allPromises(outcomes);

        return Promise.all(outcomes);
    }

    /** Deletes a waiting or refused row, with its files and the record of its refusal. */
    async discard(table: string, row: object, siteId: string): Promise<void> {
        const outbox = this.getOutbox(table);
        const item = outbox.getItem(row);

        await this.settleOne(outbox, row, item, false, [], siteId);
        this.triggerSyncedEvent(item, { updated: true, warnings: [] } as unknown as Result, siteId);
        CoreEvents.trigger('refused_work_changed', {}, siteId);
    }

    /** The path of the page where the user finds an item's work. Undefined if there is no such page. */
    protected async getPage({ page }: OutboxItem, _siteId: string): Promise<string | undefined> {
        return page;
    }

    /**
     * Called after a sync in which the site has accepted or refused rows of the item. What it adds to the result is part of the
     * `syncedEvent`, too.
     */
    protected async afterSync(_item: OutboxItem, _siteId: string, _result?: Result): Promise<void> {
        // Nothing by default.
    }

    /** The item's deadlines, in seconds: times after which the site may no longer accept its work. */
    protected async getEnds(_item: OutboxItem, _siteId: string): Promise<number[]> {
        return [];
    }

    protected async performSync(syncId: string | number, siteId: string): Promise<Result> {
        const result = { updated: false, warnings: [] as string[] } as Result;
        const tried = new Set<string>();
        const settled: WaitingRow<Result>[] = [];
        let failure: unknown;
        let rows: WaitingRow<Result>[];

        // Resolves with the error if the row could not be sent.
        const send = async (waiting: WaitingRow<Result>): Promise<unknown> => {
            try {
                if (await this.sendRow(waiting, result, siteId)) {
                    settled.push(waiting);
                }

                return undefined;
            } catch (error) {
                failure ??= error;

                return error;
            }
        };

        // Repeat, so that rows that are stored during the sync are sent too.
        do {
            const takenBack = await this.sendAttempts.getTakenBack(this.outboxes, siteId);
            await this.sendAttempts.takeBackAll(
                takenBack.filter(({ item }) => belongsTo(item, syncId)),
                siteId,
            );

            rows = (await this.getRows(siteId)).filter(
                ({ item, row }) => belongsTo(item, syncId) && !tried.has(JSON.stringify(row)),
            );
            rows.forEach(({ row }) => tried.add(JSON.stringify(row)));

            for (const outbox of new Set(rows.map(waiting => waiting.outbox))) {
                const ofOutbox = rows.filter(waiting => waiting.outbox === outbox);

                if (outbox.isOrdered) {
                    if (!(await sendInOrder(ofOutbox, send))) {
                        break;
                    }
                    continue;
                }

                const attempted = await this.sendAttempts.filterAttempted(outbox, ofOutbox, siteId);
                // Unconfirmed rows come first, one at a time. Otherwise a new row with the same content could reach the
                // site and be mistaken for one of them.
                if (!(await sendInOrder(attempted, async waiting => isUnreachable(await send(waiting))))) {
                    break;
                }
                await Promise.all(ofOutbox.filter(waiting => !attempted.includes(waiting)).map(send));
            }
        } while (rows.length && !failure);

        if (!failure) {
            this.endingSyncs.add(getSyncKey(syncId, siteId));
        }
        if (settled.length) {
            // Prefer an item with a course id: the first row may be of a kind that has none.
            const { item } = settled.find(waiting => waiting.item.courseId) ?? settled[0];

            result.updated = true;
            if (!failure) {
                await ignoreErrors(this.setSyncTime(syncId, siteId));
            }
            await ignoreErrors(this.afterSync(item, siteId, result));
            if (!settled.every(waiting => this.findDelivery(waiting, siteId)?.isAttended)) {
                this.triggerSyncedEvent(item, result, siteId);
            }
            // Their `send` adds them to the cached lists, and the next row doesn't have to wait.
            void this.renew(
                settled.filter(({ outbox }) => outbox.isOrdered),
                siteId,
            );
            void ignoreErrors(CoreRefusedWork.tell(siteId));
        }
        if (failure) {
            if (isPassingTrouble(failure)) {
                void ignoreErrors(this.retrySoonIfDue(rows[0].item, siteId));
            }

            throw failure;
        }

        return result;
    }

    /** Makes the background job retry every few seconds if a deadline of the item is near. */
    private async retrySoonIfDue(item: OutboxItem, siteId: string): Promise<void> {
        const [site, ends] = await Promise.all([CoreSites.getSite(siteId), this.getEnds(item, siteId)]);
        const now = site.clock.now() / 1000;

        if (ends.some(end => end > now && end < now + DEADLINE_WINDOW)) {
            CoreOutboxJob.sendAtOnce();
        }
    }

    /**
     * Refreshes the cached data that shows the accepted rows. Skips rows whose caller is still waiting: that caller
     * reloads the data itself.
     */
    private async renew(accepted: WaitingRow<Result>[], siteId: string): Promise<void> {
        const options = { readingStrategy: ReadingStrategy.RENEW, siteId };

        await Promise.all(
            accepted
                .filter(waiting => waiting.sent && !this.findDelivery(waiting, siteId)?.isAttended)
                .map(({ outbox, row, sent }) => ignoreErrors(outbox.renew?.(row, options, sent?.newId))),
        );
    }

    /** Sends one row. Resolves with whether it was accepted or refused, and rejects if it has to be retried later. */
    private async sendRow(waiting: WaitingRow<Result>, result: Result, siteId: string): Promise<boolean> {
        const { outbox, row, item } = waiting;
        const site = await CoreSites.getSite(siteId);
        const db = site.getDb();
        const delivery = this.findDelivery(waiting, siteId);

        // Skip a row that is being edited, unless the user has just saved it, and a row that has changed since it was
        // read.
        if ((!delivery && this.isRowBlocked(item, siteId)) || !(await isWaiting(db, outbox, row))) {
            return false;
        }

        delivery?.begin();

        const warnings: string[] = [];
        let outcome: Partial<Result> | void = undefined;
        let refusal: unknown;

        try {
            outcome = await this.sendAttempts.sendUnlessOnSite(waiting, siteId);
            warnings.push(...(outcome?.warnings ?? []));
            Object.assign(result, { ...outcome, warnings: result.warnings });
        } catch (error) {
            const isOutdated = error instanceof CoreOutdatedWorkError;

            if (!isOutdated && !isRefusedBySite(error) && !isGoneFromSite(error)) {
                throw error;
            }
            // The site may have refused the row as a duplicate of itself. Then the row counts as accepted.
            outcome = isOutdated ? undefined : await this.sendAttempts.findOnSite(waiting, siteId);
            if (!outcome) {
                refusal = error;
            }
        }

        if (!refusal) {
            waiting.sent = { newId: outcome?.newId };
            if (!outbox.isOrdered) {
                // On a slow connection that takes long. Until lists have the site's record, they show the row.
                await this.renew([waiting], siteId);
                if (outbox.renew && outbox.isOnSite && !CoreNetwork.isOnline()) {
                    // The lists may still lack the site's record. The next sync finds it there.
                    throw new CoreNetworkError();
                }
            }
        }
        if (outcome?.newId) {
            await ignoreErrors(outbox.passDraftOn?.(row, siteId, outcome.newId));
        }

        const isBackInForm = delivery?.isInForm && delivery.isWaiting;
        // Only the user decides about newer work, so that their row stays whatever it is.
        const isKept = refusal instanceof CoreNewerVersionError || (!outbox.isTrivial && !isBackInForm);
        const later = refusal ? await this.getLater(waiting, siteId) : [];
        if (refusal && isKept && !outbox.settle) {
            return this.keepRefused([waiting, ...later], refusal, siteId);
        }
        if (later.length) {
            await this.keepRefused(later, refusal, siteId);
        }

        // A caller that is still waiting shows the refusal itself. Otherwise a warning is stored.
        if (refusal && !delivery?.refuse(refusal) && item.name !== undefined) {
            warnings.push(this.getOfflineDataDeletedWarning(await getName(item, siteId), refusal));
        }
        if (await this.settleOne(outbox, row, item, !refusal, warnings, siteId, outcome?.newId)) {
            result.warnings.push(...warnings);
        }
        if (!refusal) {
            await ignoreErrors(outbox.whenSent?.(row, siteId, outcome?.newId));
            delivery?.accept(outcome ?? undefined);
        } else if (isBackInForm) {
            // Only the form holds the work now. Return the refusal at once, without waiting for the item's other rows.
            delivery?.end();
        }

        return true;
    }

    /**
     * Returns the waiting rows that build on a row. They are refused with it: otherwise the site would judge an attempt without
     * the refused answer, which could never be sent afterwards.
     */
    private async getLater({ outbox, row, item }: WaitingRow<Result>, siteId: string): Promise<WaitingRow<Result>[]> {
        return outbox.isOrdered && item.whole !== undefined
            ? (await this.getRows(siteId)).filter(
                  other =>
                      other.outbox.isOrdered &&
                      belongsTo(other.item, item.syncId) &&
                      other.item.whole === item.whole &&
                      !(other.outbox === outbox && isSameRow(row, other.row)),
              )
            : [];
    }

    /** Keeps rows that are refused together, with the reason. Resolves with whether the first one was unchanged. */
    private async keepRefused(rows: WaitingRow<Result>[], refusal: unknown, siteId: string): Promise<boolean> {
        const site = await CoreSites.getSite(siteId);
        const refused = await Promise.all(
            rows.map(async waiting => ({ ...waiting, work: await this.describeRefused(waiting, refusal, site) })),
        );
        const isKept = await inTurn(siteId, rows[0].outbox.table, () => {
            // All have the same time, so that they keep their order.
            const time = site.clock.now();
            refused.forEach(({ work, ...waiting }) => {
                work.time = time;
                work.istold = Number(this.findDelivery(waiting, siteId)?.refuse(refusal) ?? false);
            });

            return markAsRefused(site.getDb(), refused);
        });

        CoreEvents.trigger('refused_work_changed', {}, siteId);
        if (refusal instanceof CoreNewerVersionError) {
            // Ask the user at once, without waiting for the item's other rows.
            this.findDelivery(rows[0], siteId)?.end();
        }

        return isKept;
    }

    private async describeRefused(
        { outbox, item }: WaitingRow<Result>,
        refusal: unknown,
        site: CoreSite,
    ): Promise<Omit<RefusedWork, 'source' | 'row'>> {
        const siteId = site.getId();
        const [name, label, text, page] = await Promise.all([
            getName(item, siteId),
            getText(item.label, siteId),
            getText(item.text, siteId),
            // If the record that the row refers to was deleted on the site, the row's form can't be opened any more.
            isGoneFromSite(refusal) ? undefined : ignoreErrors(this.getPage(item, siteId)),
        ]);

        return {
            component: this.component,
            syncid: String(item.syncId),
            whole: item.whole === undefined ? null : String(item.whole),
            name: name || this.componentTranslate,
            label: label || null,
            reason: getErrorMessageFromError(refusal) ?? '',
            text,
            page: page ?? null,
            folder: item.folder ?? null,
            time: 0,
            // An outbox with `versions` compares again before it sends the row.
            isoutdated: Number(refusal instanceof CoreOutdatedWorkError && !outbox.versions),
            istold: 0,
        };
    }

    /** Deletes a row and its files, or applies the outbox's `settle`. Resolves with whether the row was unchanged. */
    private async settleOne(
        outbox: Outbox<object, Result>,
        row: object,
        item: OutboxItem,
        isAccepted: boolean,
        warnings: string[],
        siteId: string,
        newId?: number,
    ): Promise<boolean> {
        const isUnchanged = await inTurn(siteId, outbox.table, async () => {
            const db = await CoreSites.getSiteDb(siteId);
            const isSettled = await settleRow(db, outbox, row, isAccepted, {
                component: this.component,
                syncId: String(item.syncId),
                warnings,
                newId,
                target: outbox.versions && getTarget(item),
            });

            if (isSettled) {
                await ignoreErrors(outbox.removeFiles?.(row, siteId));
                const rows = item.folder ? await db.getAllRecords<object>(outbox.table) : [];
                // Rows can share a folder, such as the copies of a post for several groups.
                if (item.folder && !rows.some(other => outbox.getItem(other).folder === item.folder)) {
                    await ignoreErrors(CoreFile.removeDir(`${CoreFile.getUnsentFolder(siteId)}/${item.folder}`));
                }
            }

            return isSettled;
        });
        if (isAccepted) {
            // Nobody has to wait for that.
            void ignoreErrors(rememberMadeVersion(outbox, row, siteId));
        }

        return isUnchanged;
    }

    private getOutbox(table: string): Outbox<object, Result> {
        return (this.outboxes as readonly Outbox<object, Result>[]).find(outbox => outbox.table === table)!;
    }

    private triggerSyncedEvent({ event, syncId }: OutboxItem, result: Result, siteId: string): void {
        if (this.syncedEvent) {
            CoreEvents.trigger(this.syncedEvent, { ...event, syncId, ...result }, siteId);
        }
    }

    private async getRows(siteId: string): Promise<WaitingRow<Result>[]> {
        const site = await CoreSites.getSite(siteId);
        const outboxes = this.outboxes as readonly Outbox<object, Result>[];
        const lists = await Promise.all(
            outboxes.map(async outbox =>
                (await getWaitingRows(site.getDb(), outbox)).map(row => ({ outbox, row, item: outbox.getItem(row) })),
            ),
        );

        return lists.flat().filter(({ item }) => isOwn(item, site));
    }

    private getDeliveries(syncId: string | number, siteId: string): Delivery[] {
        return [...this.deliveries].filter(delivery => delivery.siteId === siteId && belongsTo(delivery, syncId));
    }

    private findDelivery({ outbox, row, item }: WaitingRow<Result>, siteId: string): Delivery | undefined {
        return this.getDeliveries(item.syncId, siteId).find(delivery => delivery.isFor(outbox.table, row));
    }

    private isRowBlocked({ syncId, blockId = syncId }: OutboxItem, siteId: string): boolean {
        return this.isBlocked(syncId, siteId) || this.isBlocked(blockId, siteId);
    }

    private isBlocked(syncId: string | number, siteId: string): boolean {
        return CoreSync.isBlocked(this.blockedComponent ?? this.component, syncId, siteId);
    }
}

function getSyncKey(syncId: string | number, siteId: string): string {
    return `${siteId}#${syncId}`;
}

/**
 * Sends rows one at a time and stops at the first failure. Resolves with whether there was none.
 *
 * @param send Resolves with a truthy value if it has failed.
 */
async function sendInOrder<Row>(rows: Row[], send: (row: Row) => Promise<unknown>): Promise<boolean> {
    for (const row of rows) {
        if (await send(row)) {
            return false;
        }
    }

    return true;
}
