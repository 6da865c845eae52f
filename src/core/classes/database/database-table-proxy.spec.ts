/*
 * Opens proxies on a fresh database with two notes and counts the SELECT statements that reach it,
 * which tells answers from memory apart from those of the database. The `open` helper clears the
 * log once a table is ready, so counts start at zero, and it registers the table for destruction
 * after the test.
 */
import { CoreConfig } from '@core/services/config';
import { CoreDB } from '@core/services/db';
import { CoreBrowser } from '@core/singletons/browser';
import { useApp } from '../../../testing/unit/app';
import type { SQLiteDB } from '../sqlitedb';
import type { TableCachingConfig } from './database-table';
import { CoreDatabaseTableProxy } from './database-table-proxy';

interface Note {
    id: number;
    text: string | null;
}

describe('CoreDatabaseTableProxy', () => {
    useApp();

    let db: SQLiteDB;
    let tables: CoreDatabaseTableProxy<Note>[];

    beforeAll(async () => {
        await CoreConfig.initialize();
        CoreBrowser.setDevelopmentSetting('DBLoggingEnabled', '1');
    });

    beforeEach(async () => {
        tables = [];
        // A new name per test keeps records and statement counts apart, as the summary is looked
        // up by database name.
        db = CoreDB.getDB(crypto.randomUUID());
        await db.createTable('notes', [{ name: 'id', type: 'INTEGER', primaryKey: true }, { name: 'text' }]);
        await db.insertRecords('notes', [{ id: 1, text: 'a' }, { id: 2 }]);
    });

    afterEach(async () => {
        vi.useRealTimers();
        CoreConfig.resetEnvironment();
        await Promise.all(tables.map(table => table.destroy()));
    });

    afterAll(() => CoreBrowser.clearDevelopmentSetting('DBLoggingEnabled'));

    const open = async (config: TableCachingConfig) => {
        const table = new CoreDatabaseTableProxy<Note>(config, db, 'notes');
        tables.push(table);
        await table.initialize();
        // An eager table has just read all records, and that SELECT must not count.
        CoreDB.clearLogs();

        return table;
    };

    /** How many statements of a kind reached the table since it was opened. */
    const count = (statement = 'SELECT') =>
        CoreDB.buildStatementsSummary({ dbName: db.name })[db.name]?.['notes']?.[statement]?.count ?? 0;

    it('asks the database each time without caching', async () => {
        const table = await open({});
        await table.getOneByPrimaryKey({ id: 1 });
        await table.getOneByPrimaryKey({ id: 1 });

        expect(count()).toBe(2);
    });

    it('answers from memory with the eager strategy', async () => {
        const table = await open({ cachingStrategy: 'eager' });
        // From 1 'a' and 2 without text, these writes leave 2 'b' and 3 'c'. They reach the
        // database too, but not as SELECT, so the count stays 0.
        await table.insert({ id: 3, text: 'c' });
        await table.update({ text: 'b' }, { id: 2 });
        await table.delete({ id: 1 });

        expect(await table.getMany({}, { sorting: 'text' })).toEqual([
            { id: 2, text: 'b' },
            { id: 3, text: 'c' },
        ]);
        expect(await table.getManyWhere({ sql: 'id > 2', js: ({ id }) => id > 2 })).toHaveLength(1);
        expect(await table.count()).toBe(2);
        expect(count()).toBe(0);
    });

    it('remembers single records, and missing ones, with the lazy strategy', async () => {
        // Faked before opening, so that an interval started there obeys the test. Other timers
        // stay real.
        vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
        const table = await open({ cachingStrategy: 'lazy' });

        // The first round costs two SELECTs, one for record 1 and one for the missing 5; `hasAny`
        // finds the remembered record 1. The second round adds none.
        for (let time = 0; time < 2; time++) {
            await table.getOneByPrimaryKey({ id: 1 });
            await expect(table.getOneByPrimaryKey({ id: 5 })).rejects.toThrow('No records found.');
            expect(await table.hasAny({ text: 'a' })).toBe(true);
            expect(count()).toBe(2);
        }

        // The insert must replace the remembered absence of 5, and the delete must bring it back,
        // both without a SELECT.
        await table.insert({ id: 5, text: 'e' });
        expect(await table.getOneByPrimaryKey({ id: 5 })).toEqual({ id: 5, text: 'e' });
        await table.deleteByPrimaryKey({ id: 5 });
        expect(await table.hasAnyByPrimaryKey({ id: 5 })).toBe(false);
        expect(count()).toBe(2);

        vi.advanceTimersByTime(60000);
        await table.getOneByPrimaryKey({ id: 1 });
        expect(count()).toBe(3);
    });

    it('follows the configuration', async () => {
        const table = await open({ cachingStrategy: 'eager' });

        CoreConfig.patchEnvironment({ databaseOptimizations: { cachingStrategy: 'none' } });
        // Both calls still go to the eager table, since the change starts asynchronously; it waits
        // for them before that table is destroyed.
        const [first] = await Promise.all([table.getOneByPrimaryKey({ id: 1 }), table.insert({ id: 3, text: 'c' })]);
        expect(first).toEqual({ id: 1, text: 'a' });
        await vi.waitUntil(async () => (await table.count()) && count());

        CoreConfig.patchEnvironment({ databaseTableOptimizations: { notes: { cachingStrategy: 'eager' } } });
        await vi.waitUntil(async () => {
            // Each attempt starts with an empty log, or the SELECTs of earlier attempts and of
            // filling the memory would keep the count above 0.
            CoreDB.clearLogs();

            return (await table.count()) === 3 && !count();
        });

        // Nothing changes for this table.
        CoreConfig.patchEnvironment({ databaseOptimizations: { cachingStrategy: 'lazy' } });
        // An absent change gives no signal, so the test allows some time in which a refill would
        // show as a SELECT.
        await new Promise(resolve => setTimeout(resolve, 50));
        expect(count()).toBe(0);
    });

    it('goes on without memory when that cannot be filled', async () => {
        const table = await open({});
        await db.execute('ALTER TABLE notes RENAME TO hidden');
        CoreConfig.patchEnvironment({ databaseOptimizations: { cachingStrategy: 'eager' } });
        // The test has made no call yet, so this SELECT is the attempt to fill the memory, which
        // fails as the table has another name.
        await vi.waitUntil(() => count());
        await db.execute('ALTER TABLE hidden RENAME TO notes');

        expect(await table.count()).toBe(2);
    });

    it('fails to open a missing table, for those who wait too', async () => {
        const table = new CoreDatabaseTableProxy<Note>({ cachingStrategy: 'eager' }, db, 'missing');
        // `count` is called while opening is under way and waits for the table, so it must get a
        // failure too instead of waiting forever.
        const [opened, asked] = await Promise.allSettled([table.initialize(), table.count()]);

        expect([opened.status, asked.status]).toEqual(['rejected', 'rejected']);
    });

    it('tells its listeners once that it ends', async () => {
        const table = new CoreDatabaseTableProxy<Note>({}, db, 'notes');
        const onDestroy = vi.fn();
        table.addListener({ onDestroy });
        await table.initialize();
        await table.destroy();

        expect(onDestroy).toHaveBeenCalledOnce();
    });
});
