import type { SyncResult } from '@core/classes/outbox/outbox';
import type { CoreOutboxSyncProvider } from '@core/classes/outbox/outbox-sync';
import { CoreSites } from '@core/services/sites';

interface Source<Row> {
    table: string;
    getItem(row: Row): unknown;
}

type Sync = Pick<CoreOutboxSyncProvider<SyncResult>, 'discard' | 'syncOnSites' | 'syncSite'>;

/** All rows of an outbox on the device that match, also those that the site has refused. */
export async function readRows<Row extends object>(
    { table }: Source<Row>,
    conditions: NoInfer<Partial<Row>>,
    siteId?: string,
): Promise<Row[]> {
    const db = await CoreSites.getSiteDb(siteId);

    return db.getRecords<Row>(table, conditions);
}

/** Deletes the rows that match, with their files. */
export async function discardRows<Row extends object>(
    sync: Sync,
    outbox: Source<Row>,
    conditions: NoInfer<Partial<Row>>,
    siteId = CoreSites.getCurrentSiteId(),
): Promise<void> {
    for (const row of await readRows(outbox, conditions, siteId)) {
        await sync.discard(outbox.table, row, siteId);
    }
}

/** Sends all that waits, of one account or of all that are signed in. */
export function syncAll(sync: Sync, siteId?: string, force?: boolean): Promise<unknown> {
    return sync.syncOnSites('the work of a plug-in', id => sync.syncSite(id, force), siteId);
}

/** The user whose work is meant: by default, the account's own. */
export async function getOwner(userId?: number, siteId?: string): Promise<number> {
    return userId || (await CoreSites.getSite(siteId)).getUserId();
}
