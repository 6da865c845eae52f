import type { SqlStatement, SqlValue } from '@core/native/database';
import { REFUSED_WORK_TABLE, type RefusedWork } from '@core/services/database/refused-work';
import { SYNC_TABLE_NAME } from '@core/services/database/sync';
import type { SiteClock } from '@core/utils/site-clock';
import type { SQLiteDB } from '../sqlitedb';
import type { Outbox, WaitingRows } from './outbox';

type AnyOutbox = Pick<Outbox<object>, 'table' | 'where' | 'settle' | 'isVersionOf' | 'takeBack'>;

/** What is remembered of a row that the site may have, also for the next start of the app. */
export interface Beginning<Row extends object = object> {
    row: Row;

    /** What time it was on the site at the least before it was sent. In milliseconds. */
    time: number;

    /** Whether that was the time: the site had told it, and the device hadn't slept since. */
    isExact?: boolean;

    /** The start of the app that has sent it. Earlier versions of the app haven't noted it. */
    start?: number;

    /** How many milliseconds after that start it was. */
    sentAt?: number;

    /** Under which the site has it, though the user has changed it, or taken it back, on its way. */
    newId?: number;
}

/** Where a warning is kept until the user is told. */
export interface WarningsOfItem {
    component: string;
    syncId: string;
    warnings: string[];

    /** Under which the site has the row. */
    newId?: number;
}

/** Without those that the site has refused: they wait for the user. */
export async function getWaitingRows(db: SQLiteDB, { table, where, order = 'rowid' }: WaitingRows): Promise<object[]> {
    // Without a key that is a number, `rowid` is the order in which they were stored.
    return (await sortOut(db, table, await db.getRecordsSelect(table, where, [], order))).waiting;
}

/** Tells the rows of a table that wait to be sent from those that the site has refused. */
export async function sortOut<Row extends object>(
    db: SQLiteDB,
    table: string,
    rows: Row[],
): Promise<{ waiting: Row[]; refused: Row[] }> {
    const works = rows.length ? await db.getRecords<RefusedWork>(REFUSED_WORK_TABLE, { source: table }) : [];
    // A newer version of the app may have given the table more columns since.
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

/** Whether it is the row that somebody has stored, as the database gives it back. */
export function isSameRow(row: object, stored: object): boolean {
    return Object.entries(row).every(
        ([column, value]) => toText(value) === toText((stored as Record<string, unknown>)[column]),
    );
}

/** Whether the row is still there as it was read: the user may have changed it, or taken it back. */
export async function isWaiting(db: SQLiteDB, { table }: AnyOutbox, row: object): Promise<boolean> {
    return (await db.countRecords(table, row)) > 0;
}

/** Remembers, also for the next start of the app, that the site may have the row. */
export async function markAsBegun(db: SQLiteDB, outbox: AnyOutbox, row: object, clock: SiteClock): Promise<void> {
    const { isSure: isExact } = clock;
    // The page's own time of its start is no time here, but a name.
    const circumstances = { isExact, start: performance.timeOrigin, sentAt: performance.now() };

    await db.insertRecord(SYNC_TABLE_NAME, {
        component: getMarkName(outbox),
        id: JSON.stringify(row),
        time: clock.getEarliest(),
        warnings: JSON.stringify(circumstances),
    });
}

/** How many milliseconds ago a row was sent, at the least. Neither a device that slept nor a clock that was changed adds any. */
export function getAge({ time, isExact, start, sentAt = 0 }: Beginning, clock: SiteClock): number {
    const sinceStart = performance.now() - (start === performance.timeOrigin ? sentAt : 0);

    return isExact ? Math.max(sinceStart, clock.now() - time) : sinceStart;
}

/** All that the site may have, also of rows that the user has replaced or taken back since. */
export async function getBeginnings<Row extends object>(db: SQLiteDB, outbox: AnyOutbox): Promise<Beginning<Row>[]> {
    const component = getMarkName(outbox);
    const marks = await db.getRecords<{ id: string; time: number; warnings: string | null }>(SYNC_TABLE_NAME, {
        component,
    });

    return marks.map(({ id, time, warnings }) => ({
        ...(JSON.parse(warnings ?? '{}') as Omit<Beginning, 'row' | 'time'>),
        row: JSON.parse(id) as Row,
        time,
    }));
}

/** What the site may have of a row as it was before the user has changed it. */
export async function getOtherVersions(db: SQLiteDB, outbox: AnyOutbox, row: object): Promise<Beginning[]> {
    const isVersion = outbox.isVersionOf as Outbox<object>['isVersionOf'];

    return isVersion
        ? (await getBeginnings(db, outbox)).filter(({ row: other }) => !isSameRow(other, row) && isVersion(row, other))
        : [];
}

/** The tables of rows that the site may have, also when these are gone by now. */
export async function getBegunTables(db: SQLiteDB): Promise<string[]> {
    const name = getMarkName({ table: '' });
    const marks = await db.getRecordsSelect<{ component: string }>(
        SYNC_TABLE_NAME,
        'substr(component, 1, ?) = ?',
        [name.length, name],
        '',
        'DISTINCT component',
    );

    return marks.map(({ component }) => component.slice(name.length));
}

export async function forgetBeginning(db: SQLiteDB, outbox: AnyOutbox, row: object): Promise<void> {
    await db.deleteRecords(SYNC_TABLE_NAME, { component: getMarkName(outbox), id: JSON.stringify(row) });
}

/**
 * The ids that the site has confirmed for an item. Of those from times when it was clear what the site has, only the newest is
 * left.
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

/** The same without what is known of them. */
export async function getBegunRows<Row extends object>(db: SQLiteDB, outbox: AnyOutbox): Promise<Row[]> {
    return (await getBeginnings<Row>(db, outbox)).map(({ row }) => row);
}

/**
 * Keeps a row from being sent again, and remembers why. Nothing happens to a row that has changed since it was sent.
 *
 * @returns Whether the row was still there.
 */
export async function markAsRefused(
    db: SQLiteDB,
    outbox: AnyOutbox,
    row: object,
    work: Omit<RefusedWork, 'source' | 'row'>,
): Promise<boolean> {
    const { sql: select, params } = db.whereClause(row);
    const record = { ...work, source: outbox.table, row: JSON.stringify(row) };
    const columns = Object.keys(record);
    const earlier = await getOtherVersions(db, outbox, row);
    const [result] = await db.executeBatch([
        [
            `INSERT OR REPLACE INTO ${REFUSED_WORK_TABLE} (${columns.join()})
            SELECT ${columns.map(() => '?').join()} WHERE EXISTS (SELECT 1 FROM ${outbox.table} WHERE ${select})`,
            [...Object.values(record), ...params],
        ],
        forgetMark(outbox, row),
        // What the site has of it stays as it is.
        ...earlier.map(version => forgetMark(outbox, version.row)),
    ]);

    return result.rowsAffected > 0;
}

/**
 * Takes a row out of the table, and stores what the user has to know about it, in one step. Nothing happens to a row that
 * has changed since it was sent.
 *
 * @returns Whether the row was still there.
 */
export async function settleRow(
    db: SQLiteDB,
    outbox: AnyOutbox,
    row: object,
    isAccepted: boolean,
    { component, syncId, warnings, newId }: WarningsOfItem,
): Promise<boolean> {
    const { table } = outbox;
    const { sql: select, params } = db.whereClause(row);
    const mark = getMarkName(outbox);
    const change = outbox.settle?.(isAccepted);
    const earlier = await getOtherVersions(db, outbox, row);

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
            ? settleMark(outbox, row, [select, params], newId)
            : [forgetMarkOfWaiting(outbox, row, [select, params])]),
    ];
    const results = await db.executeBatch([
        ...before,
        [`${change ? `UPDATE ${table} SET ${change}` : `DELETE FROM ${table}`} WHERE ${select}`, params],
        [`DELETE FROM ${REFUSED_WORK_TABLE} WHERE source = ? AND row = ?`, [table, JSON.stringify(row)]],
        ...earlier.map(version => forgetMark(outbox, version.row)),
        ...(followsVersions(outbox) ? [] : [forgetReplaced(outbox)]),
        ...(newId ? rememberSent(`sent ${table}`, syncId, newId, mark) : []),
    ]);

    return results[before.length].rowsAffected > 0;
}

/** Whether it matters what the site has of rows that the user has changed or taken back since. */
export const followsVersions = ({ isVersionOf, takeBack }: AnyOutbox): boolean => !!(isVersionOf ?? takeBack);

/** For rows that have changed or gone on their way, it stays known what the site has. */
function settleMark(
    outbox: AnyOutbox,
    row: object,
    condition: [sql: string, params: SqlValue[]],
    newId?: number,
): SqlStatement[] {
    const mark = [getMarkName(outbox), JSON.stringify(row)];

    return newId
        ? [
              forgetMarkOfWaiting(outbox, row, condition),
              [
                  `UPDATE ${SYNC_TABLE_NAME} SET warnings = ? WHERE component = ? AND id = ?`,
                  [JSON.stringify({ newId }), ...mark],
              ],
          ]
        : [forgetMark(outbox, row)];
}

/** Removes the marks of rows that the user has replaced or taken back, once nothing waits any more. */
export const forgetReplaced = (outbox: AnyOutbox): SqlStatement => [
    `DELETE FROM ${SYNC_TABLE_NAME} WHERE component = ?
    AND NOT EXISTS (SELECT 1 FROM ${outbox.table} WHERE ${outbox.where ?? '1'})`,
    [getMarkName(outbox)],
];

const forgetMark = (outbox: AnyOutbox, row: object): SqlStatement => [
    `DELETE FROM ${SYNC_TABLE_NAME} WHERE component = ? AND id = ?`,
    [getMarkName(outbox), JSON.stringify(row)],
];

/** The site has what it was sent also when the user has changed that since: the new version is no answer to somebody else's. */
const forgetMarkOfWaiting = (
    outbox: AnyOutbox,
    row: object,
    [select, params]: [sql: string, params: SqlValue[]],
): SqlStatement => [
    `DELETE FROM ${SYNC_TABLE_NAME} WHERE component = ? AND id = ?
    AND EXISTS (SELECT 1 FROM ${outbox.table} WHERE ${select})`,
    [getMarkName(outbox), JSON.stringify(row), ...params],
];

/** While the site may have others, each id is kept: what comes first may be heard of last. */
function rememberSent(component: string, syncId: string, newId: number, mark: string): SqlStatement[] {
    const ofItem = `${component} ${syncId}`;
    const isClear = `NOT EXISTS (SELECT 1 FROM ${SYNC_TABLE_NAME} WHERE component = ?)`;

    return [
        [`INSERT OR REPLACE INTO ${SYNC_TABLE_NAME} (component, id, time) VALUES (?, ?, ?)`, [ofItem, newId, newId]],
        [
            `INSERT INTO ${SYNC_TABLE_NAME} (component, id, time)
            SELECT ?, ?, max(time) FROM ${SYNC_TABLE_NAME} WHERE component = ? AND ${isClear} GROUP BY component
            ON CONFLICT (component, id) DO UPDATE SET time = max(time, excluded.time)`,
            [component, syncId, ofItem, mark],
        ],
        [`DELETE FROM ${SYNC_TABLE_NAME} WHERE component = ? AND ${isClear}`, [ofItem, mark]],
    ];
}

function toText(value: unknown): string {
    return typeof value === 'boolean' ? String(Number(value)) : String(value ?? '');
}

function getMarkName({ table }: Pick<WaitingRows, 'table'>): string {
    return `sending ${table}`;
}
