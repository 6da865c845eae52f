import { CoreSites } from '@core/services/sites';
import { ignoreRefusal } from '@core/utils/site-refusals';
import type { NewerWork, Outbox, OutboxItem, SentRow, SiteVersion, SiteVersions, SyncResult } from './outbox';
import { addMadeVersion, getAcceptedRow, getAttemptedRows, isSameRow } from './rows';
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
    getSentRows = async (): Promise<SentRow<Row>[]> => [],
): Promise<NewerWork | undefined> {
    const version = await ignoreRefusal(versions.read(row, siteId));
    if (!version || version.isHarmless || isSeen(version, getSeen(versions, row))) {
        return undefined;
    }

    for (const sent of await getSentRows()) {
        if (canBeMadeBy(sent, version, versions, row) && (await version.isWrittenBy?.(sent))) {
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

/** Reads which version an accepted row has made on the site. Until that is known, contents decide whose version it is. */
export async function rememberMadeVersion<Row extends object, Result extends SyncResult>(
    outbox: Outbox<Row, Result>,
    row: Row,
    siteId: string,
): Promise<void> {
    const { getItem, versions } = outbox;
    const version = versions?.isReadBack ? await versions.read(row, siteId) : undefined;

    // Somebody can have replaced it already.
    if (version && (await version.isWrittenBy?.(row))) {
        await addMadeVersion(await CoreSites.getSiteDb(siteId), outbox, row, getTarget(getItem(row)), version.id);
    }
}

function isSeen<Row extends object>({ id, isSeenByOldRow = true }: SiteVersion<Row>, seen: unknown): boolean {
    return seen === null || seen === undefined ? isSeenByOldRow : String(seen) === String(id);
}

/**
 * Whether a row that was sent can have made a version, judging by the ids alone. If its own version isn't known, the two rows
 * must have begun with the same one: otherwise the later row's author has seen what the earlier one has made.
 */
function canBeMadeBy<Row extends object>(
    sent: SentRow<Row>,
    { id }: SiteVersion<Row>,
    versions: SiteVersions<Row>,
    row: Row,
): boolean {
    return (
        !versions.isReadBack ||
        (sent.madeversion === undefined
            ? String(getSeen(versions, sent)) === String(getSeen(versions, row))
            : String(sent.madeversion) === String(id))
    );
}

const getSeen = <Row extends object>({ column }: SiteVersions<Row>, row: Row): unknown =>
    (row as Record<string, unknown>)[column];

/** Returns the last row of an outbox that the site has accepted for an item, and all unconfirmed ones. */
export async function getSentRows<Row extends object, Result extends SyncResult>(
    outbox: Outbox<Row, Result>,
    item: Pick<OutboxItem, 'syncId' | 'blockId'>,
    siteId: string,
): Promise<SentRow<Row>[]> {
    const db = await CoreSites.getSiteDb(siteId);
    const target = getTarget(item);
    const [accepted, attempted] = await Promise.all([
        getAcceptedRow<Row>(db, outbox, target),
        getAttemptedRows<Row>(db, outbox),
    ]);
    // The attempt of an accepted row stays if the user has changed the row meanwhile.
    const unconfirmed = attempted.filter(
        other => getTarget(outbox.getItem(other)) === target && !(accepted && isSameRow(other, accepted)),
    );

    return [...(accepted ? [accepted] : []), ...unconfirmed];
}
