/*
 * Runs the database class against a real engine instead of a mock, so the SQL it builds is both
 * compared as text and executed. Before each test a database with a random name gets a small table
 * of books, so tests can count on an empty table and on ids that start at 1. The cases go from
 * building conditions and declarations through reading and writing to changes of the schema, where
 * much of the checking is about what remains after a failure.
 */
import { CoreDB } from '@core/services/db';
import { useApp } from '../../testing/unit/app';
import { SQLiteDB } from './sqlitedb';

const TABLE = {
    name: 'books',
    columns: [
        { name: 'id', type: 'INTEGER' as const, primaryKey: true },
        { name: 'title', type: 'TEXT' as const },
        { name: 'pages', type: 'INTEGER' as const, default: 0 },
    ],
};

describe('SQLiteDB', () => {
    useApp();

    let db: SQLiteDB;

    beforeEach(async () => {
        db = CoreDB.getDB(crypto.randomUUID());
        await db.createTableFromSchema(TABLE);
    });

    describe('conditions', () => {
        it.each([
            [undefined, '1 = 1', []],
            [{}, '1 = 1', []],
            [{ a: null }, 'a IS NULL', []],
            [{ a: 1, b: undefined, c: 'x' }, 'a = ? AND b IS NULL AND c = ?', [1, 'x']],
        ])('of %j', (conditions, sql, params) => {
            expect(db.whereClause(conditions)).toEqual({ sql, params });
        });

        // An empty list has to match nothing, whereas empty conditions match every row. Nulls
        // leave the bound values and become an IS NULL test of their own, since SQL's = and IN
        // never find null.
        it.each([
            [[], '1 = 2', []],
            [[null, null], 'c IS NULL', []],
            [[null, 3], 'c IS NULL OR c = ?', [3]],
            [[1, 2], ' c IN (?,?)', [1, 2]],
        ])('of the list %j', (values, sql, params) => {
            expect(db.whereClauseList('c', values)).toEqual({ sql, params });
        });

        // The third argument replaces an empty list. A given null turns into a null test and 0 is
        // bound like any other value, but with no third argument the result is empty SQL.
        it.each([
            [[[]], '', []],
            [[[], true, null], ' IS NULL', []],
            [[[], false, null], ' IS NOT NULL', []],
            [[[], true, 0], '= ?', [0]],
            [[5], '= ?', [5]],
            [[[5], false], '<> ?', [5]],
            [[[1, 2], false], 'NOT IN (?,?)', [1, 2]],
            [[null], '= ?', [null]],
        ] as [Parameters<typeof SQLiteDB.getInOrEqual>, string, unknown[]][])(
            'after a column, of %j',
            (args, sql, params) => {
                expect(SQLiteDB.getInOrEqual(...args)).toEqual({ sql, params });
            },
        );
    });

    // The empty unique key and the foreign key without columns must leave no trace in the
    // statement. A default of null is written out, unlike a default that isn't given.
    it('writes declarations as the engine wants them', async () => {
        const sql = db.buildCreateTableSql(
            'loans',
            [
                { name: 'id', type: 'INTEGER', primaryKey: true, autoIncrement: true },
                { name: 'book', type: 'INTEGER', notNull: true, unique: true, check: 'book > 0', default: 1 },
                { name: 'note', default: null },
            ],
            undefined,
            [[], ['book', 'note']],
            [
                { columns: [], table: 'x' },
                { columns: ['book'], table: 'books', foreignColumns: ['id'], actions: 'ON DELETE CASCADE' },
            ],
            'id > 0',
        );

        expect(sql).toBe(
            'CREATE TABLE IF NOT EXISTS loans (id INTEGER PRIMARY KEY AUTOINCREMENT, ' +
                'book INTEGER NOT NULL UNIQUE CHECK (book > 0) DEFAULT 1, note DEFAULT null, UNIQUE (book, note), ' +
                'CHECK (id > 0), FOREIGN KEY (book) REFERENCES books (id) ON DELETE CASCADE)',
        );
        // Comparing text doesn't prove that the syntax is valid, so the engine has to accept the
        // statement too.
        await db.execute(sql);
    });

    it('gives back every value as it was stored', async () => {
        const title = '\uFEFF naïve 📚 \0 "quoted"\n';
        const values = [1.7e12, -5, 0.1, 2 ** 53 - 1, 1e300, '', title, null];
        // Columns without a type have no affinity that converts numbers or text, so a difference
        // in the result would come from the way values are passed in and out.
        await db.createTable('loose', [{ name: 'id' }, { name: 'value' }]);
        await db.insertRecords(
            'loose',
            values.map((value, id) => ({ id, value })),
        );

        const records = await db.getRecords<{ value: unknown }>('loose', undefined, 'id');

        expect(records.map(({ value }) => value)).toEqual(values);
    });

    it('reads, counts, limits and sorts', async () => {
        await db.insertRecords(
            'books',
            [1, 2, 3, 4, 5].map(id => ({ id, title: id > 1 ? `B${id}` : null, pages: id * 10 })),
        );
        const ids = (records: { id?: unknown }[]) => records.map(({ id }) => id);

        // Skips 5 and takes two rows. The next line gives an offset alone, which becomes LIMIT 3,
        // -1, and the one after it has a negative offset, which counts as 0.
        expect(ids(await db.getRecords('books', undefined, 'id DESC', 'id', 1, 2))).toEqual([4, 3]);
        expect(ids(await db.getRecords('books', undefined, 'id', 'id', 3))).toEqual([4, 5]);
        expect(ids(await db.getRecords('books', undefined, 'id', 'id', -5, 3))).toEqual([1, 2, 3]);
        expect(ids(await db.getRecords('books', { title: null }))).toEqual([1]);
        expect(await db.countRecords('books')).toBe(5);
        expect(await db.countRecords('books', { id: 9 })).toBe(0);
        expect(await db.countRecordsSelect('books', 'pages > ?', [20])).toBe(3);
        expect(await db.getField('books', 'title', { id: 2 })).toBe('B2');
        // An empty field in an existing row resolves with null, while a missing row rejects.
        // Callers can tell the two apart.
        expect(await db.getField('books', 'title', { id: 1 })).toBeNull();
        await expect(db.getField('books', 'title', { id: 9 })).rejects.toThrow('No records found.');
        await expect(db.recordExists('books', { id: 9 })).rejects.toThrow('No records found.');
        await db.recordExistsSelect('books', 'id = ?', [3]);
    });

    it('writes, and tells how many rows it changed', async () => {
        // The undefined value is removed before the insert, so the column's default of 0 applies.
        // Binding null instead would store null.
        expect(await db.insertRecord('books', { title: 'A', pages: undefined })).toBe(1);
        expect(await db.getRecord('books')).toEqual({ id: 1, title: 'A', pages: 0 });
        expect(await db.insertRecord('books', { id: 1, title: 'B', pages: true })).toBe(1);
        expect(await db.getAllRecords('books')).toEqual([{ id: 1, title: 'B', pages: 1 }]);

        await db.insertRecords('books', [{ id: 2 }, { id: 3 }, { id: 4 }]);
        // With nothing to set, no statement is run, because an UPDATE without columns isn't valid
        // SQL.
        expect(await db.updateRecords('books', {}, { id: 2 })).toBe(0);
        expect(await db.updateRecords('books', { pages: 7 }, { id: 2 })).toBe(1);
        expect(await db.updateRecordsWhere('books', { pages: 8 }, 'id > ?', [2])).toBe(2);
        expect(await db.updateRecords('books', { title: null })).toBe(4);
        // The empty list deletes no rows. The steps after it use up the four rows: ids 1 and 2,
        // then 3, then whatever is left.
        expect(await db.deleteRecordsList('books', 'id', [])).toBe(0);
        expect(await db.deleteRecordsList('books', 'id', [1, 2])).toBe(2);
        expect(await db.deleteRecords('books', { id: 3 })).toBe(1);
        expect(await db.deleteRecords('books')).toBe(1);
        await expect(db.insertRecords('books', 'x' as never)).rejects.toThrow('should be an array');
        await db.insertRecords('books', []);
    });

    it('adds a column once', async () => {
        await db.addColumn('books', 'author', 'TEXT');
        // The engine reports a duplicate column here, which counts as success. Other failures
        // still reach the caller, such as the missing table below.
        await db.addColumn('books', 'author', 'TEXT');
        await db.insertRecord('books', { author: 'Me' });
        await expect(db.addColumn('missing', 'author', 'TEXT')).rejects.toThrow('no such table');
    });

    it('gives tables of earlier versions the columns that they lack', async () => {
        await db.insertRecord('books', { id: 1, title: 'A' });
        // SQLite can add a NOT NULL column to a table only with a default that isn't null, and
        // can't add a UNIQUE column at all. That is why the expected row has lent but no isbn.
        const columns = [
            { name: 'author', type: 'TEXT' as const },
            { name: 'lent', type: 'INTEGER' as const, notNull: true, default: 0 },
            { name: 'isbn', type: 'TEXT' as const, unique: true },
        ];

        await db.createTablesFromSchema([
            { ...TABLE, columns: [...TABLE.columns, ...columns] },
            { ...TABLE, name: 'more' },
        ]);

        expect(await db.getAllRecords('books')).toEqual([{ id: 1, title: 'A', pages: 0, author: null, lent: 0 }]);
        expect(await db.countRecords('more')).toBe(0);
    });

    it('moves a table', async () => {
        await db.createTable('volumes', [{ name: 'pages' }, { name: 'name' }]);
        await db.migrateTable('missing', 'volumes');
        await db.insertRecords('books', [{ title: 'A', pages: 1 }, { title: 'B' }]);

        // The new table has no id or title column, so the first insert fails. The drop belongs to
        // the same batch, so the old table must still be there.
        await expect(db.migrateTable('books', 'volumes')).rejects.toThrow('no column named');
        await db.tableExists('books');

        await db.migrateTable<{ title: string; pages: number }>('books', 'volumes', ({ title, pages }) => ({
            name: title,
            pages,
        }));
        expect(await db.getAllRecords('volumes')).toEqual([
            { name: 'A', pages: 1 },
            { name: 'B', pages: 0 },
        ]);
        await expect(db.tableExists('books')).rejects.toThrow();
    });

    it('moves a table whole or not at all', async () => {
        await db.execute('PRAGMA foreign_keys = ON');
        await db.createTable('shelves', [{ name: 'id', type: 'INTEGER', primaryKey: true }]);
        // The row in this table refers to the shelf, so dropping shelves breaks the foreign key
        // once enforcement is on.
        await db.createTable('places', [{ name: 'shelf' }], [], [], [{ columns: ['shelf'], table: 'shelves' }]);
        await db.createTable('racks', [{ name: 'id' }]);
        await db.insertRecord('shelves', { id: 1 });
        await db.insertRecord('places', { shelf: 1 });

        // Here the inserts into racks succeed and the drop after them fails. The counts of 1 and 0
        // show that the copied row was rolled back as well.
        await expect(db.migrateTable('shelves', 'racks')).rejects.toThrow('FOREIGN KEY');

        expect([await db.countRecords('shelves'), await db.countRecords('racks')]).toEqual([1, 0]);
        await db.execute('PRAGMA foreign_keys = OFF');
    });

    it('drops the tables of the app only', async () => {
        // Only a leading underscore protects a table. In LIKE a bare underscore matches any
        // character, so without the escapes 'sqlitex' would pass for an internal table and every
        // name would look protected.
        await db.createTablesFromSchema(['_kept', 'sqlitex', 'a_b'].map(name => ({ ...TABLE, name })));

        await db.emptyDatabase();
        // The second call finds no table to drop and has to cope with an empty batch.
        await db.emptyDatabase();

        expect(await db.getRecords('sqlite_master')).toMatchObject([{ name: '_kept' }]);
    });
});
