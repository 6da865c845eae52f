/*
 * Covers the registry that hands out one database object for each name, and the log of statements
 * with its printed reports. The log outlives a single test, so it is emptied before each one. The
 * printing tests fill it by hand through `logQuery`; the logging test runs real statements.
 */
import { CoreBrowser } from '@core/singletons/browser';
import { useApp } from '../../testing/unit/app';
import { CoreDB } from './db';

describe('CoreDB', () => {
    useApp();

    beforeEach(() => CoreDB.clearLogs());

    it('keeps one object for each database', async () => {
        const db = CoreDB.getDB('one');
        await db.createTable('t', [{ name: 'a' }]);
        expect(CoreDB.getDB('one')).toBe(db);

        // The new object also takes the old one's place for later calls.
        const newDb = CoreDB.getDB('one', true);
        expect(newDb).not.toBe(db);
        expect(CoreDB.getDB('one')).toBe(newDb);
        await newDb.tableExists('t');
    });

    it('deletes a database, also one that was not used yet', async () => {
        const deleted = CoreDB.getDB('deleted');
        await deleted.createTable('t', [{ name: 'a' }]);
        await CoreDB.deleteDB('deleted');
        await CoreDB.deleteDB('never opened');

        // Whoever still works with it doesn't bring it back.
        await expect(deleted.createTable('t', [{ name: 'a' }])).rejects.toThrow('was deleted');
        await expect(CoreDB.getDB('deleted').tableExists('t')).rejects.toThrow();
    });

    it('logs what databases do, once a developer wants it', async () => {
        await CoreDB.getDB('silent').execute('SELECT 1');
        CoreBrowser.setDevelopmentSetting('DBLoggingEnabled', '1');
        const db = CoreDB.getDB('logged');
        await db.createTable('t', [{ name: 'a', unique: true }]);
        // Clearing the setting doesn't silence `db`: what it runs from here on is still expected
        // in the summary.
        CoreBrowser.clearDevelopmentSetting('DBLoggingEnabled');

        await db.insertRecords('t', [{ a: 1 }, { a: 2 }]);
        await db
            .executeBatch([['INSERT INTO t (a) VALUES (?)', [3]], 'INSERT INTO t (a) VALUES (1)', 'DELETE FROM t'])
            .catch(() => 0);
        await db.getRecords('t', { a: 1 });

        const { logged } = CoreDB.buildStatementsSummary();
        // Two inserts of `insertRecords` and two of the batch make 4. The batch's second one
        // repeats the unique value 1, which is the error.
        expect(logged['t']).toMatchObject({
            CREATE: { count: 1, errors: 0 },
            INSERT: { count: 4, errors: 1 },
            SELECT: { count: 1, errors: 0 },
        });
        expect(logged['t']['INSERT'].duration).toBeGreaterThan(0);
    });

    describe('prints', () => {
        const log = vi.spyOn(console, 'log').mockImplementation(() => undefined);

        afterAll(() => log.mockRestore());

        it('the history', () => {
            // In a replacement string, `$&` would stand for the matched text, so this parameter
            // shows that values are filled in literally.
            CoreDB.logQuery({
                sql: 'SELECT * FROM t WHERE a = ? AND b = ?',
                params: [1, '$&'],
                duration: 3.4,
                dbName: 'd',
            });
            // Durations are rounded and padded to four digits, but not cut: 3.4 gives 0003 and
            // 12345.6 gives 12346.
            CoreDB.logQuery({ sql: 'DELETE FROM t', duration: 12345.6, dbName: 'd', error: new Error('full') });
            CoreDB.printHistory();

            expect(log).toHaveBeenLastCalledWith(
                'd | SELECT * FROM t WHERE a = 1 AND b = $& | Duration: 0003ms | Result: Success\n' +
                    'd | DELETE FROM t | Duration: 12346ms | Result: full',
            );
        });

        it('a summary of the tables', () => {
            const statements = [
                'UPDATE b SET x = 1',
                'UPDATE b SET x = 2',
                'DELETE FROM b',
                'SELECT x FROM a',
                'UPDATE c SET x = 1',
            ];
            statements.forEach(sql => CoreDB.logQuery({ sql, duration: 1.5, dbName: 'd' }));
            CoreDB.logQuery({ sql: 'UPDATE b SET x = 1', duration: 1, dbName: 'other' });
            // The filters drop table c and the other database. The rest is sorted by table and
            // statement, and b's two updates add up to 3.00ms.
            CoreDB.printTablesSummary({ dbName: 'd', tableName: /^[ab]$/ });

            expect(log).toHaveBeenLastCalledWith(
                'd, a, SELECT, 1, 1.50ms, 0\nd, b, DELETE, 1, 1.50ms, 0\nd, b, UPDATE, 2, 3.00ms, 0',
            );
        });
    });
});
