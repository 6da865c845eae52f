import { CoreFile } from '@core/services/file';
import { CoreNetwork } from '@core/services/network';
import { CoreOutboxJob } from '@core/services/outbox-job';
import { CoreRefusedWork, type RefusedRow } from '@core/services/refused-work';
import { CoreSites } from '@core/services/sites';
import { CoreSync } from '@core/services/sync';
import { getPlainName } from '@core/services/utils/text/plain-name';
import { CoreWS } from '@core/services/ws';
import { CoreEvents } from '@core/singletons/events';
import { Translate } from '@core/singletons/translate';
import { getErrorMessageFromError } from '@core/utils/error-texts';
import { allPromises, ignoreErrors, promiseWorks } from '@core/utils/promises';
import { ignoreRefusal, isGoneFromSite, isPassingTrouble, isRefusedBySite } from '@core/utils/site-refusals';
import { CoreSyncBaseProvider, CoreSyncBlockedError } from '../base-sync';
import { CoreNetworkError } from '../errors/networkerror';
import { CoreSiteError } from '../errors/siteerror';
import type { CoreSite } from '../site/site';
import { ReadingStrategy } from '../site/types';
import { Delivery } from './delivery';
import { CoreOutdatedWorkError, type NewerWork, type Outbox, type OutboxItem, type SyncResult } from './outbox';
import {
    type Beginning,
    followsVersions,
    forgetBeginning,
    forgetReplaced,
    getAge,
    getBeginnings,
    getBegunRows,
    getOtherVersions,
    getSentIds,
    getWaitingRows,
    isSameRow,
    isWaiting,
    markAsBegun,
    markAsRefused,
    settleRow,
} from './rows';
import { inTurn } from './turns';

/** Milliseconds that a slow site may still be busy with a request whose answer nobody gets: the app or the connection ended. */
const LAST_REQUEST_TIME = 10_000;

/** The same after the app has given up waiting for the answer: few servers let a request run for much longer. */
const LATE_REQUEST_TIME = 30_000;

/** Seconds before its end within which work is tried every few seconds. */
const LAST_MINUTES = 600;

declare module '@core/singletons/events' {
    interface CoreEventsData {
        /** What somebody has just written is stored as work: it is no draft any more. */
        work_stored: { siteId: string };
    }
}

interface WaitingRow<Result extends SyncResult> {
    outbox: Outbox<object, Result>;
    row: object;
    item: OutboxItem;

    /** The site has it, under an id if it has given one. */
    sent?: { newId?: number };
}

/**
 * The road of all work that people do. It is stored first, and `deliver` tries to send it at once; what that doesn't manage
 * is sent later. A row goes only when the site has accepted it. One that was refused for its content stays where its form
 * finds it, and isn't sent until the user says so: `CoreRefusedWork` knows why.
 *
 * A service lists its `outboxes`, and is made known with `registerOutboxes`.
 */
export class CoreOutboxSyncProvider<Result extends SyncResult = SyncResult> extends CoreSyncBaseProvider<Result> {
    /** In the order in which the rows of an item are sent. */
    protected readonly outboxes: readonly Outbox<never, Result>[] = [];

    /** Tells that an item has changed, unless who sent it still waits. Has the item's own data, its `syncId` and its result. */
    readonly syncedEvent?: string;

    /** Under this name screens block items, if not under that of the service. */
    protected readonly blockedComponent?: string;

    private readonly deliveries = new Set<Delivery>();

    /** Rows that the site has not answered in time. */
    private readonly late = new Set<string>();

    /**
     * Tries to send a row that has just been stored. Nobody waits for a dead network: what takes long goes on by itself.
     *
     * @returns Whether the site has it. If not, it gets it later. Rejects when the site has refused it: the caller tells the
     * user why, who finds the row in its form.
     */
    async deliver<Row extends object>(outbox: Outbox<Row, Result>, row: Row, siteId?: string): Promise<boolean> {
        return !!(await this.deliverForAnswer(outbox, row, siteId));
    }

    /**
     * Like `deliver`, for who needs the site's answer.
     *
     * @returns What the outbox's `send` has resolved with, or nothing when the site gets the row later.
     */
    async deliverForAnswer<Row extends object>(
        outbox: Outbox<Row, Result>,
        row: Row,
        siteId = CoreSites.getCurrentSiteId(),
    ): Promise<Partial<Result> | undefined> {
        CoreEvents.trigger('work_stored', {}, siteId);
        // The user has said so.
        await CoreRefusedWork.allow(outbox.table, row, siteId);

        return this.handOver(outbox, row, siteId, outbox.hasDraft);
    }

    /** @param isInForm Whether a form takes the row back when it is refused. */
    private async handOver<Row extends object>(
        outbox: Outbox<Row, Result>,
        row: Row,
        siteId: string,
        isInForm = false,
        isCompared = true,
    ): Promise<Partial<Result> | undefined> {
        if (!CoreNetwork.isOnline()) {
            return undefined;
        }

        const { syncId } = outbox.getItem(row);
        const delivery = new Delivery(siteId, syncId, outbox.table, row, isInForm, isCompared);
        const send = async (): Promise<void> => {
            // One that has begun before may have passed the row.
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

        return (await delivery.getResult(await CoreSites.getSite(siteId))) ? delivery.answer : undefined;
    }

    /** Sends what waits of an item. Rejects when something has to wait longer, also because the item is being edited. */
    async syncItem(syncId: string | number, siteId = CoreSites.getCurrentSiteId()): Promise<Result> {
        const ongoing = this.getOngoingSync(syncId, siteId);

        if (ongoing) {
            return ongoing;
        }
        // What somebody has just handed over doesn't wait for it.
        if (this.isBlocked(syncId, siteId) && !this.getDeliveries(syncId, siteId).length) {
            this.logger.debug(`'${syncId}' is being edited: it is sent later.`);

            throw this.createBlockedError();
        }

        return this.addOngoingSync(syncId, this.performSync(syncId, siteId), siteId);
    }

    /** Nothing when the item was synchronised a short time ago. */
    async syncItemIfNeeded(syncId: string | number, siteId?: string): Promise<Result | undefined> {
        return (await this.isSyncNeeded(syncId, siteId)) ? this.syncItem(syncId, siteId) : undefined;
    }

    /** Sends all that waits in an account, except for items that are being edited. */
    async syncSite(siteId: string, force = false): Promise<void> {
        const db = await CoreSites.getSiteDb(siteId);
        await db.executeBatch(this.outboxes.filter(outbox => !followsVersions(outbox)).map(forgetReplaced));

        const rows = [...(await this.getRows(siteId)), ...(await this.getTakenBack(siteId))];
        const syncIds = new Set(rows.map(({ item }) => item.syncId));

        await allPromises(
            [...syncIds]
                .filter(syncId => !this.isBlocked(syncId, siteId))
                .map(syncId => (force ? this.syncItem(syncId, siteId) : this.syncItemIfNeeded(syncId, siteId))),
        );
    }

    async hasWork(syncId: string | number, siteId = CoreSites.getCurrentSiteId()): Promise<boolean> {
        return (await this.getRows(siteId)).some(({ item }) => item.syncId === syncId);
    }

    /** Asks the site for newer work that the refused rows would replace or act on. Resolves with the first conflict. */
    async findNewerWork(refused: RefusedRow[], siteId: string): Promise<NewerWork | undefined> {
        for (const { source, row } of refused) {
            const outbox = this.getOutbox(source);
            const stored = JSON.parse(row) as object;
            const reason = await ignoreRefusal(outbox.findNewer?.(stored, siteId));

            if (reason) {
                return { row, reason, ...(await ignoreRefusal(outbox.compare?.(stored, siteId))) };
            }
        }

        return undefined;
    }

    /**
     * Sends rows of one item once more that the site has refused, in their order. Returns and rejects like `deliver`.
     *
     * @param confirmed The newer work that the user has seen and agreed to. Any other newer work holds its row back again.
     */
    async sendAgain(refused: RefusedRow[], siteId: string, confirmed?: NewerWork): Promise<boolean> {
        const rows = refused.map(({ source, row }) => ({
            outbox: this.getOutbox(source),
            row: JSON.parse(row) as object,
            isCompared: row === confirmed?.row,
        }));

        try {
            // None may overtake one that is still held back.
            for (const { outbox, row } of rows) {
                await CoreRefusedWork.allow(outbox.table, row, siteId);
            }
            const answers = rows.map(({ outbox, row, isCompared }) =>
                this.handOver(outbox, row, siteId, false, isCompared),
            );
            await allPromises(answers);

            return (await Promise.all(answers)).every(Boolean);
        } finally {
            const [{ outbox, row }] = rows;
            this.tellChange(outbox.getItem(row), { updated: true, warnings: [] } as unknown as Result, siteId);
        }
    }

    /** Removes a row that waits, or was refused, with all that belongs to it. */
    async discard(table: string, row: object, siteId: string): Promise<void> {
        const outbox = this.getOutbox(table);
        const item = outbox.getItem(row);

        await this.settleOne(outbox, row, item, false, [], siteId);
        this.tellChange(item, { updated: true, warnings: [] } as unknown as Result, siteId);
        CoreEvents.trigger('refused_work_changed', {}, siteId);
    }

    /** Path of the page where the user finds an item's work again. Nothing when it is gone. */
    protected async getPage({ page }: OutboxItem, _siteId: string): Promise<string | undefined> {
        return page;
    }

    /** For what has to follow when work of an item has reached the site, or was refused. */
    protected async afterSync(_item: OutboxItem, _siteId: string): Promise<void> {
        // Nothing by default.
    }

    /** Times after which the site may take an item's work no more, in seconds. */
    protected async getEnds(_item: OutboxItem, _siteId: string): Promise<number[]> {
        return [];
    }

    protected async performSync(syncId: string | number, siteId: string): Promise<Result> {
        const result = { updated: false, warnings: [] as string[] } as Result;
        const tried = new Set<string>();
        const settled: WaitingRow<Result>[] = [];
        let failure: unknown;
        let rows: WaitingRow<Result>[];

        // Resolves with what went wrong.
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

        // What is stored meanwhile goes as well.
        do {
            await this.takeBackSent(syncId, siteId);
            rows = (await this.getRows(siteId)).filter(
                ({ item, row }) => item.syncId === syncId && !tried.has(JSON.stringify(row)),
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

                const begun = await this.findBegun(outbox, ofOutbox, siteId);
                // What the site may have is looked for before others come that say the same.
                if (!(await sendInOrder(begun, async waiting => isWithoutAnswer(await send(waiting))))) {
                    break;
                }
                await Promise.all(ofOutbox.filter(waiting => !begun.includes(waiting)).map(send));
            }
        } while (rows.length && !failure);

        if (settled.length) {
            // Some kinds of work belong to no course, and may have gone first.
            const { item } = settled.find(waiting => waiting.item.courseId) ?? settled[0];

            result.updated = true;
            if (!failure) {
                await ignoreErrors(this.setSyncTime(syncId, siteId));
            }
            await ignoreErrors(this.afterSync(item, siteId));
            if (!settled.every(waiting => this.findDelivery(waiting, siteId)?.isAttended)) {
                this.tellChange(item, result, siteId);
            }
            this.renew(settled, siteId);
            void ignoreErrors(CoreRefusedWork.tell(siteId));
        }
        if (failure) {
            if (isPassingTrouble(failure)) {
                void ignoreErrors(this.hurry(rows[0].item, siteId));
            }

            throw failure;
        }

        return result;
    }

    private async hurry(item: OutboxItem, siteId: string): Promise<void> {
        const [site, ends] = await Promise.all([CoreSites.getSite(siteId), this.getEnds(item, siteId)]);
        const now = site.clock.now() / 1000;

        if (ends.some(end => end > now && end < now + LAST_MINUTES)) {
            CoreOutboxJob.sendAtOnce();
        }
    }

    /** Who still waits for a row reads it himself. */
    private renew(settled: WaitingRow<Result>[], siteId: string): void {
        const options = { readingStrategy: ReadingStrategy.RENEW, siteId };

        for (const waiting of settled) {
            const { outbox, row, sent } = waiting;
            if (sent && !this.findDelivery(waiting, siteId)?.isAttended) {
                void ignoreErrors(outbox.renew?.(row, options, sent.newId));
            }
        }
    }

    /** Resolves with whether anything is different now. Rejects when the row has to wait. */
    private async sendRow(waiting: WaitingRow<Result>, result: Result, siteId: string): Promise<boolean> {
        const { outbox, row, item } = waiting;
        const site = await CoreSites.getSite(siteId);
        const db = site.getDb();
        const delivery = this.findDelivery(waiting, siteId);

        // Without a delivery it waits until nobody edits the item.
        if ((!delivery && this.isRowBlocked(item, siteId)) || !(await isWaiting(db, outbox, row))) {
            return false;
        }

        delivery?.begin();

        const warnings: string[] = [];
        let outcome: Partial<Result> | void = undefined;
        let refusal: unknown;

        try {
            outcome = await this.sendUnlessKnown(waiting, !delivery?.isCompared, siteId);
            warnings.push(...(outcome?.warnings ?? []));
            Object.assign(result, { ...outcome, warnings: result.warnings });
        } catch (error) {
            const isOutdated = error instanceof CoreOutdatedWorkError;

            if (!isOutdated && !isRefusedBySite(error) && !isGoneFromSite(error)) {
                throw error;
            }
            // A site refuses what it has already.
            outcome = isOutdated ? undefined : await this.findOnSite(waiting, siteId);
            if (!outcome) {
                refusal = error;
            }
        }

        if (outcome?.newId) {
            await ignoreErrors(outbox.passDraftOn?.(row, siteId, outcome.newId));
        }

        const isBackInForm = delivery?.isInForm && delivery.isWaiting;
        if (refusal && !outbox.isTrivial && !outbox.settle && !isBackInForm) {
            return this.keepRefused(waiting, refusal, delivery, siteId);
        }

        // Who still waits for it tells the user himself.
        if (refusal && !delivery?.refuse(refusal) && item.name !== undefined) {
            warnings.push(this.getOfflineDataDeletedWarning(await getName(item, siteId), refusal));
        }
        if (await this.settleOne(outbox, row, item, !refusal, warnings, siteId, outcome?.newId)) {
            result.warnings.push(...warnings);
        }
        if (!refusal) {
            await ignoreErrors(outbox.whenSent?.(row, siteId, outcome?.newId));
            delivery?.accept(outcome ?? undefined);
            waiting.sent = { newId: outcome?.newId };
        } else if (isBackInForm) {
            // Nothing but the form has it now: it must not wait there for others that are still being sent.
            delivery?.end();
        }

        return true;
    }

    private async keepRefused(
        { outbox, row, item }: WaitingRow<Result>,
        refusal: unknown,
        delivery: Delivery | undefined,
        siteId: string,
    ): Promise<boolean> {
        const [site, name, label, text, page] = await Promise.all([
            CoreSites.getSite(siteId),
            getName(item, siteId),
            getText(item.label, siteId),
            getText(item.text, siteId),
            // What it answered, or belonged to, was deleted meanwhile: it has no form any more.
            isGoneFromSite(refusal) ? undefined : ignoreErrors(this.getPage(item, siteId)),
        ]);

        const isKept = await inTurn(siteId, outbox.table, () =>
            markAsRefused(site.getDb(), outbox, row, {
                component: this.component,
                syncid: String(item.syncId),
                whole: item.whole === undefined ? null : String(item.whole),
                name: name || this.componentTranslate,
                label: label || null,
                reason: getErrorMessageFromError(refusal) ?? '',
                text,
                page: page ?? null,
                folder: item.folder ?? null,
                time: site.clock.now(),
                istold: Number(delivery?.refuse(refusal) ?? false),
            }),
        );
        CoreEvents.trigger('refused_work_changed', {}, siteId);

        return isKept;
    }

    /** Takes a row from the device. Resolves with whether it was still there. */
    private settleOne(
        outbox: Outbox<object, Result>,
        row: object,
        item: OutboxItem,
        isAccepted: boolean,
        warnings: string[],
        siteId: string,
        newId?: number,
    ): Promise<boolean> {
        return inTurn(siteId, outbox.table, async () => {
            const db = await CoreSites.getSiteDb(siteId);
            const isSettled = await settleRow(db, outbox, row, isAccepted, {
                component: this.component,
                syncId: String(item.syncId),
                warnings,
                newId,
            });

            if (isSettled) {
                await ignoreErrors(outbox.removeFiles?.(row, siteId));
                const rows = item.folder ? await db.getAllRecords<object>(outbox.table) : [];
                // A text for several groups has its files only once.
                if (item.folder && !rows.some(other => outbox.getItem(other).folder === item.folder)) {
                    await ignoreErrors(CoreFile.removeDir(`${CoreFile.getUnsentFolder(siteId)}/${item.folder}`));
                }
            }

            return isSettled;
        });
    }

    private getOutbox(table: string): Outbox<object, Result> {
        return (this.outboxes as readonly Outbox<object, Result>[]).find(outbox => outbox.table === table)!;
    }

    private tellChange({ event, syncId }: OutboxItem, result: Result, siteId: string): void {
        if (this.syncedEvent) {
            CoreEvents.trigger(this.syncedEvent, { ...event, syncId, ...result }, siteId);
        }
    }

    /** What the site has already: its receipt got lost, or the browser has sent the request twice. */
    private async findOnSite(
        { outbox, row, item }: WaitingRow<Result>,
        siteId: string,
    ): Promise<Partial<Result> | undefined> {
        const db = await CoreSites.getSiteDb(siteId);
        const beginning = await this.getBeginning(outbox, row, siteId);
        if (!beginning || beginning.newId) {
            return beginning && ({ newId: beginning.newId } as Partial<Result>);
        }

        const { lastId, since } = await getSentIds(db, outbox, String(item.syncId));
        const isGone = !(await isWaiting(db, outbox, row));
        // A site that refuses a question has not yet said anything about the work itself.
        const ask = (id: number): Promise<boolean | number | undefined> =>
            ignoreRefusal(outbox.isOnSite?.(row, siteId, id, beginning.time / 1000, isGone));
        let found = await ask(lastId);

        // Others that say the same.
        while (typeof found === 'number' && since.includes(found)) {
            found = await ask(found);
        }

        return found ? ((typeof found === 'number' ? { newId: found } : {}) as Partial<Result>) : undefined;
    }

    /** The same for what may have been sent before. Rejects while nobody can know. */
    private async findSentBefore(waiting: WaitingRow<Result>, siteId: string): Promise<Partial<Result> | undefined> {
        const beginning = await this.getBeginning(waiting.outbox, waiting.row, siteId);
        const found = beginning && (await this.findOnSite(waiting, siteId));

        if (beginning && !found) {
            // The site has just told the time.
            const age = getAge(beginning, (await CoreSites.getSite(siteId)).clock);
            const isCutOff = beginning.start !== performance.timeOrigin || CoreNetwork.hasChanged(age);
            const isLate =
                this.late.has(JSON.stringify(waiting.row)) && age < CoreWS.getRequestTimeout() + LATE_REQUEST_TIME;

            if (isLate || (isCutOff && age < LAST_REQUEST_TIME)) {
                throw this.createBlockedError();
            }
        }

        return found;
    }

    private async getBeginning(
        outbox: Outbox<object, Result>,
        row: object,
        siteId: string,
    ): Promise<Beginning | undefined> {
        const site = await CoreSites.getSite(siteId);
        const begun = outbox.isOnSite ? await getBeginnings(site.getDb(), outbox) : [];
        const beginning = begun.find(other => JSON.stringify(other.row) === JSON.stringify(row));

        // Earlier versions of the app have noted the device's time.
        return beginning && !beginning.start && !beginning.newId
            ? { ...beginning, time: beginning.time - Date.now() + site.clock.now() }
            : beginning;
    }

    /** What the site may have although the user has taken it back. */
    private async getTakenBack(siteId: string): Promise<WaitingRow<Result>[]> {
        const site = await CoreSites.getSite(siteId);
        const lists = await Promise.all(
            (this.outboxes as readonly Outbox<object, Result>[]).filter(followsVersions).map(async outbox => {
                const begun = await getBeginnings(site.getDb(), outbox);
                const rows = begun.length ? await site.getDb().getAllRecords<object>(outbox.table) : [];

                return begun
                    .filter(({ row }) => !rows.some(other => isSameRow(row, other) || outbox.isVersionOf?.(other, row)))
                    .map(({ row }) => ({ outbox, row, item: outbox.getItem(row) }));
            }),
        );

        return lists.flat().filter(({ item }) => isOwn(item, site));
    }

    /** Takes it from the site as well. Another time, when that fails. */
    private async takeBackSent(syncId: string | number, siteId: string): Promise<void> {
        for (const waiting of (await this.getTakenBack(siteId)).filter(({ item }) => item.syncId === syncId)) {
            try {
                await this.takeBackOne(waiting, siteId);
            } catch (error) {
                if (isWithoutAnswer(error)) {
                    return;
                }
            }
        }
    }

    private async takeBackOne(waiting: WaitingRow<Result>, siteId: string): Promise<void> {
        const { outbox, row, item } = waiting;
        const site = await CoreSites.getSite(siteId);
        const beginning = await this.getBeginning(outbox, row, siteId);

        // Earlier versions of the app have left such marks also of rows that were sent in other words since.
        if ((beginning?.start ?? beginning?.newId) && outbox.takeBack) {
            const found = await this.findSentBefore(waiting, siteId);

            if (found?.newId && !(await this.isTakenBack(outbox, row, site, found.newId))) {
                const warning = Translate.instant('core.worknottakenback', { name: await getName(item, siteId) });
                const others = await this.getSyncWarnings(item.syncId, siteId);
                await this.setSyncWarnings(item.syncId, [...others, warning], siteId);
            }
        }
        await forgetBeginning(site.getDb(), outbox, row);
    }

    /** Takes it back. Resolves with whether the site has let us. */
    private async isTakenBack(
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

    /** Those that were sent before, perhaps in other words, and may be on the site. */
    private async findBegun(
        outbox: Outbox<object, Result>,
        rows: WaitingRow<Result>[],
        siteId: string,
    ): Promise<WaitingRow<Result>[]> {
        const begun = outbox.isOnSite ? await getBegunRows(await CoreSites.getSiteDb(siteId), outbox) : [];
        const marks = new Set(begun.map(row => JSON.stringify(row)));

        return rows.filter(
            ({ row }) => marks.has(JSON.stringify(row)) || begun.some(earlier => outbox.isVersionOf?.(row, earlier)),
        );
    }

    private async sendUnlessKnown(
        waiting: WaitingRow<Result>,
        checksNewer: boolean,
        siteId: string,
    ): Promise<Partial<Result> | void> {
        const { outbox, row } = waiting;
        const site = await CoreSites.getSite(siteId);
        const known = await this.findSentBefore(waiting, siteId);
        const others = hasFunction(site, outbox.changeFunction)
            ? await getOtherVersions(site.getDb(), outbox, row)
            : [];

        // One that came later may have taken its place.
        if (known && !(known.newId && others.length)) {
            return known;
        }

        const newer = checksNewer && (await ignoreRefusal(outbox.findNewer?.(row, siteId)));

        if (newer) {
            throw new CoreOutdatedWorkError(newer);
        }

        const id = known?.newId ?? (await this.findVersion(waiting, others, siteId));
        if (!CoreNetwork.isOnline()) {
            // What has surely not left the device needs no mark, and so no wait for what has become of it.
            throw new CoreNetworkError();
        }
        if (outbox.isOnSite) {
            await markAsBegun(site.getDb(), outbox, row, site.clock);
        }

        const start = performance.now();
        try {
            return id
                ? ({ ...(await outbox.change?.(row, siteId, id)), newId: id } as Partial<Result>)
                : await outbox.send(row, siteId);
        } catch (error) {
            if (performance.now() - start >= CoreWS.getRequestTimeout()) {
                this.late.add(JSON.stringify(row));
            }

            throw error;
        }
    }

    /** The site's id of what the user has changed since it was sent. */
    private async findVersion(
        { outbox, item }: WaitingRow<Result>,
        versions: Beginning[],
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

    private createBlockedError(): CoreSyncBlockedError {
        return new CoreSyncBlockedError(Translate.instant('core.errorsyncblocked'));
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
        return [...this.deliveries].filter(delivery => delivery.siteId === siteId && delivery.syncId === syncId);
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

const isOwn = ({ userId }: OutboxItem, site: CoreSite): boolean => userId === undefined || userId === site.getUserId();

const hasFunction = (site: CoreSite, name?: string): boolean => !name || site.wsAvailable(name);

/** Lists and alerts show it without a filter for languages. */
async function getName({ name }: OutboxItem, siteId: string): Promise<string> {
    return getPlainName(await getText(name, siteId));
}

async function getText(text: OutboxItem['text'], siteId: string): Promise<string> {
    return typeof text === 'function' ? ignoreErrors(text(siteId), '') : (text ?? '');
}

/** Resolves with whether all have worked: after a failure the rest waits. @param send Resolves with the failure. */
async function sendInOrder<Row>(rows: Row[], send: (row: Row) => Promise<unknown>): Promise<boolean> {
    for (const row of rows) {
        if (await send(row)) {
            return false;
        }
    }

    return true;
}

/** The site can't be reached: others would only wait as long. */
const isWithoutAnswer = (error: unknown): boolean =>
    error instanceof CoreNetworkError || (error instanceof CoreSiteError && !error.errorcode);
