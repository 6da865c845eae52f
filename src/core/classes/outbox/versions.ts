import { CoreSites } from '@core/services/sites';
import { ignoreRefusal } from '@core/utils/site-refusals';
import type { NewerWork, Outbox, OutboxItem, SiteVersion, SiteVersions, SyncResult } from './outbox';
import { getAcceptedRow, getAttemptedRows } from './rows';
import { getTarget } from './waiting-row';

/**
 * Reads the site's present version of the work that a row replaces, changes or deletes. Resolves with it if the user has
 * neither seen nor written it. If the site can't tell what it has, because the function is missing or refused, there is nothing
 * to compare.
 *
 * @param getSentRows Returns what this device has sent for the same thing.
 */
export async function findNewerVersion<Row extends object>(
    versions: SiteVersions<Row>,
    row: Row,
    siteId: string,
    getSentRows = async (): Promise<Row[]> => [],
): Promise<NewerWork | undefined> {
    const version = await ignoreRefusal(versions.read(row, siteId));
    if (!version || isSeen(version, (row as Record<string, unknown>)[versions.column])) {
        return undefined;
    }

    for (const sent of await getSentRows()) {
        if (await version.isWrittenBy?.(sent)) {
            return undefined;
        }
    }

    return {
        ...(await version.compare?.()),
        row: JSON.stringify(row),
        reason: version.reason,
        version: version.id,
    };
}

/** Finds the newer work that holds back a row. */
export async function findNewerWork<Row extends object, Result extends SyncResult>(
    outbox: Outbox<Row, Result>,
    row: Row,
    siteId: string,
): Promise<NewerWork | undefined> {
    const { versions } = outbox;

    return versions && findNewerVersion(versions, row, siteId, () => getSentRows(outbox, outbox.getItem(row), siteId));
}

function isSeen<Row extends object>({ id, isSeenByOldRow = true }: SiteVersion<Row>, seen: unknown): boolean {
    return seen === null || seen === undefined ? isSeenByOldRow : String(seen) === String(id);
}

/** Returns the last row of an outbox that the site has accepted for an item, and all unconfirmed ones. */
export async function getSentRows<Row extends object, Result extends SyncResult>(
    outbox: Outbox<Row, Result>,
    item: Pick<OutboxItem, 'syncId' | 'blockId'>,
    siteId: string,
): Promise<Row[]> {
    const db = await CoreSites.getSiteDb(siteId);
    const target = getTarget(item);
    const [accepted, attempted] = await Promise.all([
        getAcceptedRow<Row>(db, outbox, target),
        getAttemptedRows<Row>(db, outbox),
    ]);

    return [...(accepted ? [accepted] : []), ...attempted.filter(other => getTarget(outbox.getItem(other)) === target)];
}
