import { type DestroyRef, Injectable } from '@angular/core';
import { Subject } from 'rxjs';
import { CoreSites } from '@core/services/sites';
import { CoreEvents } from '@core/singletons/events';
import { makeSingleton } from '@core/singletons/singletons';
import { SYNC_TABLE_NAME, type SyncRecordRow } from './database/sync';

const DEFAULT_OPERATION = '-';

/** Remembers each item's last synchronisation, and keeps away the next one from items that are being edited. */
@Injectable({ providedIn: 'root' })
export class CoreSyncProvider {
    /** Emits when nothing keeps an item any more. */
    readonly released = new Subject<void>();

    /** Operations in progress, by site and item, and whether each keeps the item at the moment. */
    private readonly blocks = new Map<string, Map<string, Map<string, () => boolean>>>();

    /** Tells those apart that hold an item at the same time. */
    private lastHold = 0;

    constructor() {
        // Nobody edits anything of an account that was left.
        CoreEvents.on(CoreEvents.LOGOUT, ({ siteId }) => this.blocks.delete(siteId));
    }

    /** Keeps the item from being synchronised until the operation is unblocked again. */
    blockOperation(
        component: string,
        id: number | string,
        operation = DEFAULT_OPERATION,
        siteId?: string,
        isBusy: () => boolean = () => true,
    ): void {
        const site = siteId || CoreSites.getCurrentSiteId();
        const item = getItemKey(component, id);
        const items = this.blocks.get(site) ?? new Map<string, Map<string, () => boolean>>();
        const operations = items.get(item) ?? new Map<string, () => boolean>();

        this.blocks.set(site, items.set(item, operations.set(operation, isBusy)));
    }

    /**
     * The same until the result is called. Others may hold the item, too: a page can be open in two tabs of the menu, and the one
     * that is closed first lets nothing go that is still being changed in the other.
     *
     * @param isBusy Whether somebody is changing the item. As long as they aren't, what waits is sent.
     */
    hold(
        component: string,
        id: number | string,
        siteId = CoreSites.getCurrentSiteId(),
        isBusy?: () => boolean,
    ): () => void {
        const operation = `hold${++this.lastHold}`;
        this.blockOperation(component, id, operation, siteId, isBusy);

        return () => this.unblockOperation(component, id, operation, siteId);
    }

    /** The same until the page is left, also when that happens before it has loaded, or the result is called. */
    blockWhileOpen(
        page: DestroyRef,
        component: string,
        id: number | string,
        siteId?: string,
        isBusy?: () => boolean,
    ): () => void {
        if (page.destroyed) {
            return () => undefined;
        }

        const release = this.hold(component, id, siteId, isBusy);
        page.onDestroy(release);

        return release;
    }

    unblockOperation(component: string, id: number | string, operation = DEFAULT_OPERATION, siteId?: string): void {
        const operations = this.getOperations(component, id, siteId);

        if (operations?.delete(operation) && !operations.size) {
            this.released.next();
        }
    }

    isBlocked(component: string, id: number | string, siteId?: string): boolean {
        return [...(this.getOperations(component, id, siteId)?.values() ?? [])].some(isBusy => isBusy());
    }

    /** Rejects when nothing is known of the item. */
    async getSyncRecord(component: string, id: number | string, siteId?: string): Promise<SyncRecordRow> {
        const site = await CoreSites.getSite(siteId);

        return site.getDb().getRecord<SyncRecordRow>(SYNC_TABLE_NAME, { component, id: String(id) });
    }

    /** Stores what is given and keeps the rest of the item's record. */
    async insertOrUpdateSyncRecord(
        component: string,
        id: number | string,
        { time = null, warnings = null }: Pick<SyncRecordRow, 'time' | 'warnings'>,
        siteId?: string,
    ): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        // One statement, so that time and warnings stored at once don't undo each other.
        await site.getDb().execute(
            `INSERT INTO ${SYNC_TABLE_NAME} (component, id, time, warnings) VALUES (?, ?, ?, ?)
            ON CONFLICT (component, id) DO UPDATE SET
                time = COALESCE(excluded.time, time),
                warnings = COALESCE(excluded.warnings, warnings)`,
            [component, String(id), time, warnings],
        );
    }

    /** Removes what the user has been told, and leaves what was added since. */
    async removeWarnings(component: string, id: number | string, warnings: string[], siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        // The list without its closing bracket: more may have followed.
        const told = JSON.stringify(warnings).slice(0, -1);

        await site.getDb().execute(
            `UPDATE ${SYNC_TABLE_NAME}
            SET warnings = '[' || substr(warnings, length(?) + CASE WHEN warnings = ? THEN 1 ELSE 2 END)
            WHERE component = ? AND id = ? AND substr(warnings, 1, length(?)) = ?`,
            [told, `${told}]`, component, String(id), told, told],
        );
    }

    private getOperations(
        component: string,
        id: number | string,
        siteId?: string,
    ): Map<string, () => boolean> | undefined {
        return this.blocks.get(siteId || CoreSites.getCurrentSiteId())?.get(getItemKey(component, id));
    }
}

export const CoreSync = makeSingleton(CoreSyncProvider);

function getItemKey(component: string, id: number | string): string {
    return `${component}#${id}`;
}
