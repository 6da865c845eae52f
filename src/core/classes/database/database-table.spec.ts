/*
 * Holds the tables of all three caching strategies to the same behaviour, through the proxy. The
 * main test draws one pseudo-random sequence of calls, starts each call on four tables (one per
 * strategy, and one whose strategy changes on the way) and compares the answers. The table without
 * caching sets the standard, because it asks the database each time. Most of these calls overlap
 * with earlier ones.
 */
import { CoreConfig } from '@core/services/config';
import { CoreDB } from '@core/services/db';
import { useApp } from '../../../testing/unit/app';
import type { SQLiteDB } from '../sqlitedb';
import type { CoreDatabaseTable } from './database-table';
import { CoreDatabaseCachingStrategy, CoreDatabaseTableProxy } from './database-table-proxy';

/**
 * Values may differ in type from their column: SQLite turns the number 1 into '1' in a TEXT column
 * and '2' into 2 in an INTEGER column, while a column without a type keeps what it gets.
 */
type Loan = {
    book?: string | number | null;
    reader?: number | string | null;
    days?: number | null;
    note?: string | number | null;
};

/**
 * The order (eager, lazy, none) matters, as the comparison below takes tables and answers by
 * position.
 */
const STRATEGIES = Object.values(CoreDatabaseCachingStrategy);

describe('tables', () => {
    useApp();

    let db: SQLiteDB;

    beforeAll(() => CoreConfig.initialize());

    beforeEach(() => {
        db = CoreDB.getDB(crypto.randomUUID());
    });

    const createTable = async (name: string) => {
        await db.createTableFromSchema({
            name,
            columns: [
                { name: 'book', type: 'TEXT' },
                { name: 'reader', type: 'INTEGER' },
                { name: 'days', type: 'INTEGER', default: 14 },
                { name: 'note' },
            ],
            primaryKeys: ['book', 'reader'],
        });
    };

    const open = async (name: string, cachingStrategy: (typeof STRATEGIES)[number], keys = ['book', 'reader']) => {
        const table = new CoreDatabaseTableProxy<Loan>({ cachingStrategy }, db, name, keys);
        await table.initialize();

        return table;
    };

    it("hand out records that are their reader's own", async () => {
        await createTable('loans');
        const table = await open('loans', CoreDatabaseCachingStrategy.Eager);
        const loan = { book: 'a', reader: 1, days: 3, note: null };
        await table.insert(loan);
        // Changing the object passed in, and then the one handed out, must not reach the memory:
        // days stays 3, not 4 or 5.
        loan.days = 4;
        (await table.getOne()).days = 5;

        expect(await table.getOneByPrimaryKey({ book: 'a', reader: 1 })).toMatchObject({ days: 3 });
    });

    it.each(STRATEGIES)('number records without a number (%s)', async strategy => {
        await db.createTable('readers', [{ name: 'id', type: 'INTEGER', primaryKey: true }, { name: 'note' }]);
        const table = await open('readers', strategy, ['id']);
        // SQLite fills in the missing ids 1, 2 and 3, which tables with a memory must learn to
        // file the records.
        await table.insert({ note: 'a' });
        await table.insertMany([{ note: 'b' }, { note: 'c' }]);

        expect(await table.getMany({}, { sorting: { note: 'desc' } })).toEqual([
            { id: 3, note: 'c' },
            { id: 2, note: 'b' },
            { id: 1, note: 'a' },
        ]);
    });

    it.each(STRATEGIES)(
        'leave together what follows writes made together, so that the disk is waited for once (%s)',
        async strategy => {
            const name = `together_${strategy}`;
            await createTable(name);
            const table = await open(name, strategy);
            const post = vi.spyOn(Worker.prototype, 'postMessage');

            // The five inserts start together and make one message; each delete follows its own
            // insert, and the five make the second message.
            await Promise.all(
                [1, 2, 3, 4, 5].map(async reader => {
                    await table.insert({ book: 'a', reader });
                    await table.deleteByPrimaryKey({ book: 'a', reader });
                }),
            );

            const messages = post.mock.calls.filter(([message]) => JSON.stringify(message).includes(name));
            post.mockRestore();
            expect(messages).toHaveLength(2);
        },
    );

    describe('give the same answers, however they cache', () => {
        /** The same "random" numbers for the same seed. */
        const createRandom = (seed: number) => (below: number) => {
            // The mask keeps the state from going negative. Seed 1 becomes 1103527590, the shift
            // gives 4310654, and below 4 that is 2, so the first book drawn is '1'.
            seed = (Math.imul(seed, 1103515245) + 12345) & 0x7fffffff;

            // The low bits of such a generator repeat after few steps, so they are dropped.
            return (seed >> 8) % below;
        };

        type Call = (table: CoreDatabaseTable<Loan>) => Promise<unknown>;

        // For answers without a fixed order. The columns of each record must still come in the
        // same order, as JSON keeps it.
        const sorted = (records: Loan[]) => records.map(record => JSON.stringify(record)).sort();

        /** Values are few, so that calls meet, and of all kinds that the app stores. */
        const createCall = (random: (below: number) => number): Call => {
            const pick = <T>(values: T[]): T => values[random(values.length)];
            const book = pick(['a', 'b', '1', 1]);
            const reader = pick([1, 2, 3, '2']);
            // In ascending order SQLite puts them as null, -1, 5, '5', 'x', 'é': numbers come
            // before text, and text goes by its bytes.
            const note = pick([null, 5, '5', 'x', -1, 'é']);
            const key = { book, reader };
            const conditions = pick([undefined, {}, { book }, { reader }, { note }, { days: null }, { book, note }]);
            const record = pick([{ ...key, note }, { ...key, days: pick([null, 3, 20]) }, key]);
            const where = {
                sql: 'days > ?',
                sqlParams: [5],
                // An empty `days` is not above 5 in SQL either, so it is left out here; 7, 14 and
                // 20 match, 3 does not.
                js: ({ days }: Loan) => typeof days === 'number' && days > 5,
            };
            const options = pick([
                { sorting: 'note' as const },
                { sorting: [{ days: 'desc' as const }, 'note' as const], limit: 3 },
                { sorting: { note: 'desc' as const }, offset: 2 },
                { offset: 1, limit: 2 },
            ]);

            // Repeated entries are drawn more often: insert has 3 of 20 places. Each table gets
            // its own copy of the record.
            return pick<Call>([
                table => table.insert({ ...record }),
                table => table.insert({ ...record }),
                table => table.insert({ ...record }),
                table => table.insertMany([{ ...record }, { book: 'many', reader, note }]),
                table => table.update({ note }, conditions),
                table => table.update({ days: 7, note }, { ...key }),
                table => table.updateWhere({ note }, where),
                table => table.delete(conditions ?? { book }),
                table => table.deleteByPrimaryKey(key),
                async table => sorted(await table.getMany(conditions)),
                async table => sorted(await table.getManyWhere(where)),
                table => table.getMany(conditions, options),
                table => table.getOne(conditions),
                table => table.getOne(conditions, options),
                table => table.getOneByPrimaryKey(key),
                table => table.getOneByPrimaryKey(key),
                table => table.hasAny(conditions),
                table => table.hasAnyByPrimaryKey(key),
                table => table.count(conditions),
                async table =>
                    (await table.reduce<number | null>({
                        sql: 'SUM(days)',
                        // SUM skips empty values, and without any values it gives null, which the
                        // final `?? 0` makes equal to the 0 from memory.
                        js: (sum, { days }) => (sum ?? 0) + (days ?? 0),
                        jsInitialValue: 0,
                    })) ?? 0,
            ]);
        };

        it.each([1, 2, 3])('to a random sequence of calls (%i)', async seed => {
            const names = [...STRATEGIES, 'switched'];
            await Promise.all(names.map(createTable));
            const tables = await Promise.all(
                names.map((name, index) => open(name, STRATEGIES[index] ?? CoreDatabaseCachingStrategy.None)),
            );

            const random = createRandom(seed);
            const answers = names.map((): Promise<unknown>[] => []);

            for (let step = 0; step < 150; step++) {
                const call = createCall(random);
                tables.forEach((table, index) => {
                    // A failure becomes its message, so it is compared like an answer and is not
                    // left unhandled meanwhile.
                    const answer = call(table).catch((error: Error) => error.message);
                    answers[index].push(answer);
                });

                // Most calls come while others are under way.
                const waited = random(16);
                // One step in four waits for an answer 0 to 3 steps back: with 3, it is `at(-4)`.
                // In the first steps there may be none, and undefined passes at once.
                if (waited < 4) {
                    await Promise.all(answers.map(async ofTable => ofTable.at(-1 - waited)));
                }
                // Only the table named "switched" is affected. The draw may hit the strategy in
                // use, and then its table stays.
                if (!random(15)) {
                    CoreConfig.patchEnvironment({
                        databaseTableOptimizations: {
                            switched: { cachingStrategy: STRATEGIES[random(3)], debug: false },
                        },
                    });
                }
            }

            const [eager, lazy, none, switched] = await Promise.all(answers.map(ofTable => Promise.all(ofTable)));
            expect(eager).toEqual(none);
            expect(lazy).toEqual(none);
            expect(switched).toEqual(none);
            await Promise.all(tables.map(table => table.destroy()));
        });
    });
});
