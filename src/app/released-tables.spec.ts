/*
 * Puts the recorded tables of earlier releases under today's app and checks that old rows survive
 * the upgrade and new ones can be written. replaceTables builds the old tables with one row each,
 * a restart brings them up to date, and writeIntoAll adds a row per table of today and counts. The
 * counts rely on that order and on the single old row. Another test fails while the current
 * version has no entry in the JSON.
 */
import { createEnvironmentInjector, EnvironmentInjector, inject } from '@angular/core';
import type { SQLiteDB, TableSchema } from '@core/classes/sqlitedb';
import { APP_SCHEMA as PUSH_SCHEMA } from '@core/features/pushnotifications/services/database/pushnotifications';
import { APP_SCHEMA as SHARED_FILES_SCHEMA } from '@core/features/sharedfiles/services/database/sharedfiles';
import { APP_SCHEMA as USER_TOURS_SCHEMA } from '@core/features/usertours/services/database/user-tours';
import { CoreApp } from '@core/services/app';
import { APP_SCHEMA as CONFIG_SCHEMA } from '@core/services/database/config';
import { APP_SCHEMA as CRON_SCHEMA } from '@core/services/database/cron';
import { APP_SCHEMA as FILEPOOL_SCHEMA } from '@core/services/database/filepool';
import { APP_SCHEMA as NOTIFICATIONS_SCHEMA } from '@core/services/database/local-notifications';
import { APP_SCHEMA as SITES_SCHEMA } from '@core/services/database/sites';
import { CoreSites } from '@core/services/sites';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { features } from '../../generated/features';
import { version } from '../../package.json';
import { useAccounts } from '../testing/unit/account';
import { openDatabases } from '../testing/unit/databases';
import releases from './released-tables.json';

/**
 * One database at one release: the version of each schema by its name, and the CREATE TABLE
 * statements as SQLite stores them, which replaceTables can run again.
 */
interface Tables {
    versions: Record<string, number>;
    tables: string[];
}

/** The tables that people have who come from an earlier release. */
const released: Record<string, { app: Tables; account: Tables }> = releases;

const APP_SCHEMAS = [
    ...[CONFIG_SCHEMA, CRON_SCHEMA, FILEPOOL_SCHEMA, NOTIFICATIONS_SCHEMA, SITES_SCHEMA],
    ...[PUSH_SCHEMA, SHARED_FILES_SCHEMA, USER_TOURS_SCHEMA],
];

describe('Databases of earlier releases', () => {
    const { app, signIn } = useAccounts([
        {
            provide: CORE_SITE_SCHEMAS,
            multi: true,
            // With `self`, the lookup ends at the features' own providers. The parent injector is
            // still busy making this very token.
            useFactory: () =>
                createEnvironmentInjector(features, inject(EnvironmentInjector))
                    .get(CORE_SITE_SCHEMAS, [], { self: true })
                    .flat(),
        },
    ]);

    it('are known up to this release', async () => {
        const { id } = await signIn();
        await Promise.all(APP_SCHEMAS.map(schema => CoreApp.createTablesFromSchema(schema)));
        const tables = { app: await readTables(CoreApp.getDB()), account: await readTables(await getDb(id)) };

        // The message of a failure holds the missing entry, made from the tables just created.
        expect(Object.keys(released), `Add to released-tables.json: "${version}": ${JSON.stringify(tables)}`).toContain(
            version,
        );
    });

    // The account's half comes first: the second half empties the app's database, to which the
    // schema of the sites belongs, and getDb has to find the site by its id.
    it.each(Object.entries(released))('%s take all that the app writes today, and keep their rows', async (_, old) => {
        const { id } = await signIn();
        await replaceTables(await getDb(id), old.account);
        await restart();
        const accountSchemas = app.injector.get(CORE_SITE_SCHEMAS).flat();
        await writeIntoAll(await getDb(id), accountSchemas, old.account);

        await replaceTables(CoreApp.getDB(), old.app);
        await restart();
        await writeIntoAll(CoreApp.getDB(), APP_SCHEMAS, old.app);
    });

    async function restart(): Promise<void> {
        await app.restart();
        await openDatabases();
        await Promise.all(APP_SCHEMAS.map(schema => CoreApp.createTablesFromSchema(schema)));
    }
});

async function getDb(siteId: string): Promise<SQLiteDB> {
    return (await CoreSites.getSite(siteId)).getDb();
}

async function readTables(db: SQLiteDB): Promise<Tables> {
    const tables = await db.getRecords<{ sql: string }>('sqlite_master', { type: 'table' }, 'name');
    const versions = await db.getRecords<{ name: string; version: number }>('schema_versions', undefined, 'name');

    return {
        versions: Object.fromEntries(versions.map(({ name, version }) => [name, version])),
        tables: tables.map(({ sql }) => sql),
    };
}

async function replaceTables(db: SQLiteDB, { tables, versions }: Tables): Promise<void> {
    await db.emptyDatabase();
    await db.executeBatch(tables);
    const created = await db.getRecords<{ name: string }>('sqlite_master', { type: 'table' });
    await Promise.all(
        created.map(async ({ name }) => {
            const { rows } = await db.execute('SELECT name FROM pragma_table_info(?)', [name]);
            const columns = Array.from({ length: rows.length }, (_, index) => ({
                name: String(rows.item(index)['name']),
            }));
            await write(db, name, columns, 1);
        }),
    );
    // The loop above has also put a row of ones into schema_versions. It has to go before the old
    // versions are entered.
    await db.deleteRecords('schema_versions');
    await db.insertRecords(
        'schema_versions',
        Object.entries(versions).map(([name, version]) => ({ name, version })),
    );
}

/**
 * A table that existed before must hold two rows, the old and the new. A new table may hold more
 * than its own row only if it took over rows of tables that are gone. If b became c, c counts 2
 * and adds 1 to takenOver, which matches the one name in gone. A table without a predecessor
 * counts 1 and adds 0.
 */
async function writeIntoAll(db: SQLiteDB, schemas: { tables?: TableSchema[] }[], old: Tables): Promise<void> {
    // The name is the third word: "CREATE TABLE notes (id INTEGER)" gives "notes". This needs a
    // space between the name and the bracket.
    const oldNames = old.tables.map(sql => sql.split(' ')[2]);
    let takenOver = 0;

    // Together: one by one, each would wait for the disk.
    await Promise.all(
        schemas
            .flatMap(({ tables }) => tables ?? [])
            .map(async ({ name, columns }) => {
                // 7 differs from the 1 in the old row, so the two don't clash in a unique column.
                await write(db, name, columns, 7);
                const count = await db.countRecords(name);
                if (oldNames.includes(name)) {
                    expect(count, name).toBe(2);
                } else {
                    takenOver += count - 1;
                }
            }),
    );

    const tables = await db.getRecords<{ name: string }>('sqlite_master', { type: 'table' });
    const gone = oldNames.filter(oldName => !tables.some(({ name }) => name === oldName));
    expect(takenOver, `Rows of ${gone.join()}`).toBe(gone.length);
}

/**
 * Filling every column also satisfies those that are NOT NULL.
 */
async function write(db: SQLiteDB, table: string, columns: { name: string }[], value: number): Promise<void> {
    await db.insertRecord(table, Object.fromEntries(columns.map(({ name }) => [name, value])));
}
