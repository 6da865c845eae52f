/*
 * Measures what writing through a `CoreDatabaseTableProxy` costs beside plain SQL. Each benchmark
 * opens a new database with two tables of equal columns, then hands `compare` one function that
 * fills `entries` through the proxy and one that fills `raw` directly. Both sides draw their
 * records from `makeEntries` and so share its counter.
 */
import { CoreDatabaseCachingStrategy, CoreDatabaseTableProxy } from '@core/classes/database/database-table-proxy';
import { NativeDatabase, type SqlStatement } from '@core/native/database';
import { CoreDB } from '@core/services/db';
import { compare, type Benchmark } from './kit/benchmark';

interface Entry {
    id: number;
    name: string;
    time: number;
}

const COLUMNS = '(id INTEGER PRIMARY KEY, name TEXT, time INTEGER)';

let lastId = 0;

function makeEntries(count: number): Entry[] {
    // `++lastId` has to stand before the name, which reads the counter afterwards: the first
    // record gets id 1 and "Entry 1". The counter never goes back, so no call repeats an id.
    return Array.from({ length: count }, () => ({ id: ++lastId, name: `Entry ${lastId}`, time: Date.now() }));
}

const insertion = ({ id, name, time }: Entry): SqlStatement => [
    'INSERT OR REPLACE INTO raw (id, name, time) VALUES (?, ?, ?)',
    [id, name, time],
];

async function open() {
    const name = 'Benchmark';
    // Tables left by an earlier run would make `CREATE TABLE` fail.
    await NativeDatabase.delete(name);
    const raw = await NativeDatabase.open(name);
    await raw.executeBatch([`CREATE TABLE raw ${COLUMNS}`, `CREATE TABLE entries ${COLUMNS}`]);

    const table = new CoreDatabaseTableProxy<Entry>(
        { cachingStrategy: CoreDatabaseCachingStrategy.Eager },
        CoreDB.getDB(name),
        'entries',
    );
    await table.initialize();

    return { raw, table };
}

const benchmarks: Benchmark[] = [
    {
        name: '10,000 records inserted in one go: through a table object / straight into the database',
        limit: 1.5,
        async measure() {
            const { raw, table } = await open();

            // Records are made inside both functions, so each side bears that work too.
            return compare(
                () => table.insertMany(makeEntries(10_000)),
                () => raw.executeBatch(makeEntries(10_000).map(insertion)),
            );
        },
    },
    {
        name: '200 records inserted one by one: through a table object / straight into the database',
        limit: 1.3,
        async measure() {
            const { raw, table } = await open();

            return compare(
                async () => {
                    for (const entry of makeEntries(200)) {
                        await table.insert(entry);
                    }
                },
                async () => {
                    for (const entry of makeEntries(200)) {
                        // The cast matters to the type checker only: `insertion` returns a pair of
                        // text and values.
                        const [sql, params] = insertion(entry) as [string, Entry[keyof Entry][]];
                        await raw.execute(sql, params);
                    }
                },
            );
        },
    },
];

export default benchmarks;
