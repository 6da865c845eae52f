import type { SqlStatement, SqlValue } from '@core/native/database';
import { REFUSED_WORK_TABLE, type RefusedWork } from '@core/services/database/refused-work';
import { SYNC_TABLE_NAME } from '@core/services/database/sync';
import type { SiteClock } from '@core/utils/site-clock';
import type { SQLiteDB } from '../sqlitedb';
import type { NewerWork, Outbox, SentRow, WaitingRows } from './outbox';

/** For how many targets of a table the last accepted row is remembered. */
const ACCEPTED_KEPT = 50;

type AnyOutbox = Pick<Outbox<object>, 'table' | 'where' | 'settle' | 'isVersionOf' | 'takeBack' | 'versions'>;

/**
 * The record that a request for a row was started, so the site may have the row. It survives a restart of the app.
 *
 * Send attempts are stored in the sync table: `component` names the outbox's table, `id` is the row in JSON, and
 * `warnings` holds the optional fields in JSON. Devices have such records, so the field names must not change.
 */
export interface SendAttempt<Row extends object = object> {
    row: Row;

    /** The earliest time at which the request can have started, in milliseconds on the site's clock. */
    time: number;

    /** Whether `time` is exact: the site had sent its time, and the device hadn't slept since. */
    isExact?: boolean;

    /** Identifies the run of the app that made the request. Earlier versions of the app didn't record it. */
    start?: number;

    /** When the request started, in milliseconds since the start of that run. */
    sentAt?: number;

    /** The id of the site's record. Set if the site accepted the row after the user had edited or deleted it. */
    newId?: number;
}

/** What `settleRow` stores for the row's item: warnings that the user has yet to see, and the acknowledged id. */
export interface SettleDetails {
    component: string;
    syncId: string;
    warnings: string[];

    /** The id of the site's record. */
    newId?: number;

    /** What the row is about. Given if the row has to be remembered as the user's last version of it. */
    target?: string;
}

/** Returns the rows to send. Refused rows are left out, because only the user can have them sent again. */
export async function getWaitingRows(db: SQLiteDB, { table, where, order = 'rowid' }: WaitingRows): Promise<object[]> {
    // `rowid` is the order of insertion, unless the table has an integer primary key.
    return (await sortOut(db, table, await db.getRecordsSelect(table, where, [], order))).waiting;
}

/** Splits rows of a table into waiting rows and refused rows. */
export async function sortOut<Row extends object>(
    db: SQLiteDB,
    table: string,
    rows: Row[],
): Promise<{ waiting: Row[]; refused: Row[] }> {
    const works = rows.length ? await db.getRecords<RefusedWork>(REFUSED_WORK_TABLE, { source: table }) : [];
    const refusedRows = works.map(work => JSON.parse(work.row) as object);
    const isRefused = (row: Row): boolean => refusedRows.some(refused => isSameRow(refused, row));

    return works.length
        ? { waiting: rows.filter(row => !isRefused(row)), refused: rows.filter(isRefused) }
        : { waiting: rows, refused: [] };
}

export async function hasWaitingRows(db: SQLiteDB, places: WaitingRows): Promise<boolean> {
    // Most tables are empty nearly always.
    const [first] = await db.getRecordsSelect(places.table, places.where, [], '', '1', 0, 1);

    return !!first && (await getWaitingRows(db, places)).length > 0;
}

/**
 * Whether two copies of a row have the same values. Types are ignored, and so are columns that only one copy has: an update of
 * the app may have added them since the other copy was stored.
 */
export function isSameRow(one: object, other: object): boolean {
    const values = other as Record<string, unknown>;

    return Object.entries(one).every(
        ([column, value]) => !(column in values) || toText(value) === toText(values[column]),
    );
}

/**
 * Whether the row is still in its table, unchanged, and may be sent. The user may have edited or deleted it since it was read,
 * or the site has refused a row that it builds on.
 */
export async function isWaiting(db: SQLiteDB, { table }: AnyOutbox, row: object): Promise<boolean> {
    const { waiting } = await sortOut(db, table, await db.getRecords(table, row));

    return waiting.length > 0;
}

/** Records that a request for the row is about to start. Replaces the record of an earlier request. */
export async function recordSendAttempt(db: SQLiteDB, outbox: AnyOutbox, row: object, clock: SiteClock): Promise<void> {
    const { isSure: isExact } = clock;
    // `timeOrigin` only identifies this run of the app. It isn't used as a time.
    const details = { isExact, start: performance.timeOrigin, sentAt: performance.now() };

    const { sql, params } = db.getSqlInsertQuery(SYNC_TABLE_NAME, {
        component: getAttemptsComponent(outbox),
        id: JSON.stringify(row),
        time: clock.getEarliest(),
        warnings: JSON.stringify(details),
    });

    await db.executeBatch([deleteAttempt(outbox, await getAttemptKey(db, outbox, row)), [sql, params]]);
}

/**
 * The minimum age of a send attempt in milliseconds. If the attempt's time isn't exact, only the time for which the app
 * has been running counts, because the device may have slept or its clock may have been changed.
 */
export function getAge({ time, isExact, start, sentAt = 0 }: SendAttempt, clock: SiteClock): number {
    const sinceStart = performance.now() - (start === performance.timeOrigin ? sentAt : 0);

    return isExact ? Math.max(sinceStart, clock.now() - time) : sinceStart;
}

/** Returns all send attempts of an outbox, including those of rows that the user has since edited or deleted. */
export async function getSendAttempts<Row extends object>(
    db: SQLiteDB,
    outbox: AnyOutbox,
): Promise<SendAttempt<Row>[]> {
    const component = getAttemptsComponent(outbox);
    const records = await db.getRecords<{ id: string; time: number; warnings: string | null }>(SYNC_TABLE_NAME, {
        component,
    });

    return records.map(({ id, time, warnings }) => ({
        ...(JSON.parse(warnings ?? '{}') as Omit<SendAttempt, 'row' | 'time'>),
        row: JSON.parse(id) as Row,
        time,
    }));
}

/** Returns the send attempts of the row's other versions, which the user has since edited. */
export async function getOtherVersions(db: SQLiteDB, outbox: AnyOutbox, row: object): Promise<SendAttempt[]> {
    const isVersion = outbox.isVersionOf as Outbox<object>['isVersionOf'];

    return isVersion
        ? (await getSendAttempts(db, outbox)).filter(
              ({ row: other }) => !isSameRow(other, row) && isVersion(row, other),
          )
        : [];
}

/** Returns the tables that have send attempts, even if the rows have since been deleted. */
export async function getAttemptedTables(db: SQLiteDB): Promise<string[]> {
    const name = getAttemptsComponent({ table: '' });
    const records = await db.getRecordsSelect<{ component: string }>(
        SYNC_TABLE_NAME,
        'substr(component, 1, ?) = ?',
        [name.length, name],
        '',
        'DISTINCT component',
    );

    return records.map(({ component }) => component.slice(name.length));
}

export async function deleteSendAttempt(db: SQLiteDB, outbox: AnyOutbox, row: object): Promise<void> {
    await db.deleteRecords(SYNC_TABLE_NAME, { component: getAttemptsComponent(outbox), id: JSON.stringify(row) });
}

/**
 * Returns the ids that the site has acknowledged for an item. `lastId` is the highest id from the last time that the
 * table had no send attempts, and `since` lists the ids that were acknowledged after that.
 */
export async function getSentIds(
    db: SQLiteDB,
    { table }: AnyOutbox,
    syncId: string,
): Promise<{ lastId: number; since: number[] }> {
    const [[last], since] = await Promise.all([
        db.getRecords<{ time: number }>(SYNC_TABLE_NAME, { component: `sent ${table}`, id: syncId }),
        db.getRecords<{ time: number }>(SYNC_TABLE_NAME, { component: `sent ${table} ${syncId}` }),
    ]);

    return { lastId: last?.time ?? 0, since: since.map(({ time }) => time) };
}

/** Returns the rows of all send attempts of an outbox, as they were sent. */
export async function getAttemptedRows<Row extends object>(db: SQLiteDB, outbox: AnyOutbox): Promise<Row[]> {
    return (await getSendAttempts<Row>(db, outbox)).map(({ row }) => row);
}

/**
 * Returns the row that the site has accepted last for a target. A form that was opened before doesn't know the version that
 * this has made on the site.
 */
export async function getAcceptedRow<Row extends object>(
    db: SQLiteDB,
    outbox: AnyOutbox,
    target: string,
): Promise<SentRow<Row> | undefined> {
    const [record] = await db.getRecords<{ warnings: string }>(SYNC_TABLE_NAME, {
        component: getAcceptedComponent(outbox),
        id: target,
    });

    return record && (JSON.parse(record.warnings) as SentRow<Row>);
}

/** Adds to an accepted row which version it has made on the site, unless a later row was accepted since. */
export async function addMadeVersion(
    db: SQLiteDB,
    outbox: AnyOutbox,
    row: object,
    target: string,
    madeversion: string | number,
): Promise<void> {
    const sent: SentRow<object> = { ...row, madeversion };

    await db.updateRecords(
        SYNC_TABLE_NAME,
        { warnings: JSON.stringify(sent) },
        { component: getAcceptedComponent(outbox), id: target, warnings: JSON.stringify(row) },
    );
}

/**
 * Stores in a row that its author has seen newer work and decided to send the row in spite of it.
 *
 * @returns The row as it is now.
 */
export async function acceptVersion(
    db: SQLiteDB,
    { table, versions }: AnyOutbox,
    row: object,
    { version }: NewerWork,
): Promise<object> {
    if (!versions || version === undefined) {
        return row;
    }
    await db.updateRecords(table, { [versions.column]: version }, row);

    return { ...row, [versions.column]: version };
}

/**
 * Marks rows as refused together and stores the reason. Doesn't mark a row that has changed since it was sent.
 *
 * @returns Whether the first row was still in its table, unchanged.
 */
export async function markAsRefused(
    db: SQLiteDB,
    refused: { outbox: AnyOutbox; row: object; work: Omit<RefusedWork, 'source' | 'row'> }[],
): Promise<boolean> {
    const statements = await Promise.all(
        refused.map(async ({ outbox, row, work }): Promise<SqlStatement[]> => {
            const { sql: select, params } = db.whereClause(row);
            const record = { ...work, source: outbox.table, row: JSON.stringify(row) };
            const columns = Object.keys(record);
            const earlier = await getOtherVersions(db, outbox, row);

            return [
                [
                    `INSERT OR REPLACE INTO ${REFUSED_WORK_TABLE} (${columns.join()})
                    SELECT ${columns.map(() => '?').join()} WHERE EXISTS (SELECT 1 FROM ${outbox.table} WHERE ${select})`,
                    [...Object.values(record), ...params],
                ],
                deleteAttempt(outbox, await getAttemptKey(db, outbox, row)),
                // Stop tracking earlier versions too: a version that has reached the site stays there unchanged.
                ...earlier.map(version => deleteAttempt(outbox, JSON.stringify(version.row))),
            ];
        }),
    );
    const [result] = await db.executeBatch(statements.flat());

    return result.rowsAffected > 0;
}

/**
 * Deletes a row, or applies the outbox's `settle`, and stores the warnings about it in the same transaction. Leaves a
 * row alone that has changed since it was sent.
 *
 * @returns Whether the row was still in its table, unchanged.
 */
export async function settleRow(
    db: SQLiteDB,
    outbox: AnyOutbox,
    row: object,
    isAccepted: boolean,
    { component, syncId, warnings, newId, target }: SettleDetails,
): Promise<boolean> {
    const { table } = outbox;
    const { sql: select, params } = db.whereClause(row);
    const attemptsComponent = getAttemptsComponent(outbox);
    const change = outbox.settle?.(isAccepted);
    const [attemptKey, earlier, refused] = await Promise.all([
        getAttemptKey(db, outbox, row),
        getOtherVersions(db, outbox, row),
        db.getRecords<RefusedWork>(REFUSED_WORK_TABLE, { source: table }),
    ]);
    const refusalKey = getKey(
        refused.map(work => JSON.parse(work.row) as object),
        row,
    );

    const before = [
        ...warnings.map((warning): SqlStatement => [
            `INSERT INTO ${SYNC_TABLE_NAME} (component, id, warnings)
            SELECT ?, ?, ? WHERE EXISTS (SELECT 1 FROM ${table} WHERE ${select})
            ON CONFLICT (component, id) DO UPDATE SET warnings = CASE
                WHEN COALESCE(warnings, '[]') IN ('', '[]') THEN excluded.warnings
                ELSE substr(warnings, 1, length(warnings) - 1) || ',' || substr(excluded.warnings, 2)
            END`,
            [component, syncId, JSON.stringify([warning]), ...params],
        ]),
        ...(followsVersions(outbox)
            ? settleAttempt(outbox, attemptKey, [select, params], newId)
            : [deleteAttemptIfUnchanged(outbox, attemptKey, [select, params])]),
    ];
    const results = await db.executeBatch([
        ...before,
        [`${change ? `UPDATE ${table} SET ${change}` : `DELETE FROM ${table}`} WHERE ${select}`, params],
        [`DELETE FROM ${REFUSED_WORK_TABLE} WHERE source = ? AND row = ?`, [table, refusalKey]],
        ...earlier.map(version => deleteAttempt(outbox, JSON.stringify(version.row))),
        ...(followsVersions(outbox) ? [] : [deleteSupersededAttempts(outbox)]),
        ...(newId ? recordSentId(`sent ${table}`, syncId, newId, attemptsComponent) : []),
        ...(isAccepted && target ? rememberAccepted(outbox, row, target) : []),
    ]);

    return results[before.length].rowsAffected > 0;
}

/** Whether the outbox updates or deletes the site's record when the user edits or deletes a row that was sent. */
export const followsVersions = ({ isVersionOf, takeBack }: AnyOutbox): boolean => !!(isVersionOf ?? takeBack);

/**
 * Deletes a row's send attempt. If the user has edited or deleted the row meanwhile and the site has returned an id,
 * the attempt stays and stores that id, so that the next sync can update or delete the site's record.
 */
function settleAttempt(
    outbox: AnyOutbox,
    key: string,
    condition: [sql: string, params: SqlValue[]],
    newId?: number,
): SqlStatement[] {
    return newId
        ? [
              deleteAttemptIfUnchanged(outbox, key, condition),
              [
                  `UPDATE ${SYNC_TABLE_NAME} SET warnings = ? WHERE component = ? AND id = ?`,
                  [JSON.stringify({ newId }), getAttemptsComponent(outbox), key],
              ],
          ]
        : [deleteAttempt(outbox, key)];
}

/** Deletes the send attempts of edited or deleted rows, once the outbox has no rows left. */
export const deleteSupersededAttempts = (outbox: AnyOutbox): SqlStatement => [
    `DELETE FROM ${SYNC_TABLE_NAME} WHERE component = ?
    AND NOT EXISTS (SELECT 1 FROM ${outbox.table} WHERE ${outbox.where ?? '1'})`,
    [getAttemptsComponent(outbox)],
];

/**
 * Returns the key of a row's send attempt or refusal, which is the row in JSON as it was then: an update of the app may have
 * added columns to the table since.
 *
 * @param recorded The rows of all send attempts or refusals.
 */
const getKey = (recorded: object[], row: object): string =>
    JSON.stringify(recorded.find(other => isSameRow(other, row)) ?? row);

const getAttemptKey = async (db: SQLiteDB, outbox: AnyOutbox, row: object): Promise<string> =>
    getKey(await getAttemptedRows(db, outbox), row);

const deleteAttempt = (outbox: AnyOutbox, key: string): SqlStatement => [
    `DELETE FROM ${SYNC_TABLE_NAME} WHERE component = ? AND id = ?`,
    [getAttemptsComponent(outbox), key],
];

/**
 * Deletes a row's send attempt, unless the user has changed the row since. In that case the comparison needs the
 * attempt to recognise the site's version as the user's own.
 */
const deleteAttemptIfUnchanged = (
    outbox: AnyOutbox,
    key: string,
    [select, params]: [sql: string, params: SqlValue[]],
): SqlStatement => [
    `DELETE FROM ${SYNC_TABLE_NAME} WHERE component = ? AND id = ?
    AND EXISTS (SELECT 1 FROM ${outbox.table} WHERE ${select})`,
    [getAttemptsComponent(outbox), key, ...params],
];

/**
 * Records an acknowledged id for `getSentIds`. While the table has send attempts, every id is kept, because an
 * unconfirmed row may have a lower id than an acknowledged one. Afterwards only the highest id is kept.
 */
function recordSentId(component: string, syncId: string, newId: number, attemptsComponent: string): SqlStatement[] {
    const ofItem = `${component} ${syncId}`;
    const hasNoAttempts = `NOT EXISTS (SELECT 1 FROM ${SYNC_TABLE_NAME} WHERE component = ?)`;

    return [
        [`INSERT OR REPLACE INTO ${SYNC_TABLE_NAME} (component, id, time) VALUES (?, ?, ?)`, [ofItem, newId, newId]],
        [
            `INSERT INTO ${SYNC_TABLE_NAME} (component, id, time)
            SELECT ?, ?, max(time) FROM ${SYNC_TABLE_NAME} WHERE component = ? AND ${hasNoAttempts} GROUP BY component
            ON CONFLICT (component, id) DO UPDATE SET time = max(time, excluded.time)`,
            [component, syncId, ofItem, attemptsComponent],
        ],
        [`DELETE FROM ${SYNC_TABLE_NAME} WHERE component = ? AND ${hasNoAttempts}`, [ofItem, attemptsComponent]],
    ];
}

function rememberAccepted(outbox: AnyOutbox, row: object, target: string): SqlStatement[] {
    const component = getAcceptedComponent(outbox);

    return [
        [
            `INSERT OR REPLACE INTO ${SYNC_TABLE_NAME} (component, id, warnings) VALUES (?, ?, ?)`,
            [component, target, JSON.stringify(row)],
        ],
        [
            `DELETE FROM ${SYNC_TABLE_NAME} WHERE component = ? AND rowid NOT IN
            (SELECT rowid FROM ${SYNC_TABLE_NAME} WHERE component = ? ORDER BY rowid DESC LIMIT ${ACCEPTED_KEPT})`,
            [component, component],
        ],
    ];
}

function toText(value: unknown): string {
    return typeof value === 'boolean' ? String(Number(value)) : String(value ?? '');
}

function getAcceptedComponent({ table }: Pick<WaitingRows, 'table'>): string {
    return `accepted ${table}`;
}

function getAttemptsComponent({ table }: Pick<WaitingRows, 'table'>): string {
    return `sending ${table}`;
}
