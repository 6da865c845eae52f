/*
 * Runs the databases end to end, from NativeDatabase through DatabaseMock and its worker to the
 * files in the browser's private storage. Tests that care about what was really stored restart the
 * app and open the same name again. A database opened without a name gets a random one, so its
 * rows can't mix with those of another test. Full disks are imitated by replacing Worker, which is
 * why useDiskThatFills() has to be called before the restart that brings the new worker.
 */
import { runInInjectionContext } from '@angular/core';
import { type DatabaseConnection, DatabaseErrorCode, NativeDatabase, type SqlResult } from '@core/native/database';
import { DBNAME } from '@core/services/database/app';
import { WS_CACHE_TABLE } from '@core/services/database/ws-cache';
import { useApp } from '../../../../testing/unit/app';
import { DatabaseMock } from './database';

const INSERT = 'INSERT INTO notes (id, text) VALUES (?, ?)';
/**
 * Gives the number of pages in the write-ahead log. Without a mode, the command copies pages to
 * the database but doesn't shorten the log, so a 0 shows that the log was emptied by something
 * other than this question.
 */
const measureLog = async (db: DatabaseConnection) => (await db.execute('PRAGMA wal_checkpoint')).rows.item(0)['log'];
const ids = ({ rows }: SqlResult) => Array.from({ length: rows.length }, (_, index) => rows.item(index)['id']);

/** A database and its log as they lie on the disk, compressed. Its table has one row. */
const EARLIER_FILES = {
    database:
        '7dk/SgNBFMfx2TGQIgSbwJa+MoIkhRdwlUGCa4zrJJhyJSMs5A+sU1jY2Fh4AQ9gk1vkHik9hpVj1CaNlQTJ98P7DbyZV7x+2i4vx4UrFbZU9PS6eHupzR+Wm94EAAAAAPB3ri7Twju5nZWT3MuhEqW1OhIJT/o7P6KQylr/G61az4365/DeXIUCAAAAAAAAAAAAAGCrDaJqHMfRY83nN2M3nXl3tzr0SWYSa8Qmx6mR1ZU0i5F0utacmkx6Wec8yYZyZoYH4t29F2uurXQvQvppuv/1N/+uQgEAAAAAAAAAAAAAgH+nUt1Ru/kH',
    log: '009NLMrJTC3SLU/MYRgFIw9wMLStNQpq/ys0UWKgnTIKRsEoGAWjYBSMglEwCkbBKBgFo4B2AAA=',
};

describe("the browser's databases", () => {
    const app = useApp();
    // useDiskThatFills() replaces Worker for the whole page. Without this, workers of later tests
    // would start with the altered files too.
    afterEach(() => vi.unstubAllGlobals());

    const open = async (name: string = crypto.randomUUID()) => {
        const db = await NativeDatabase.open(name);
        // IF NOT EXISTS lets a test open the same name twice and still find its earlier rows.
        await db.execute('CREATE TABLE IF NOT EXISTS notes (id INTEGER PRIMARY KEY, text TEXT NOT NULL)');

        return db;
    };

    it('keep what was written when the app starts again', async () => {
        const db = await open('kept');
        // The numbers from 0 to 99999 with their commas make 588,889 characters, which take many
        // pages. As the text differs from place to place, a lost or misplaced page would show.
        const text = Array.from({ length: 100_000 }, (_, index) => index).join();
        await db.execute(INSERT, [1, text]);
        await app.restart();

        const { rows } = await (await open('kept')).execute('SELECT * FROM notes');
        // Compared here rather than by toBe(), so that a failure prints a boolean and not the long
        // text.
        expect(rows.item(0)['text'] === text).toBe(true);
    });

    it('read what earlier versions of the app stored', async () => {
        const root = await navigator.storage.getDirectory();
        const folder = await root.getDirectoryHandle(app.injector.get(DatabaseMock).store, { create: true });
        // The worker's files lie in this subfolder of the store, under the names "database" and
        // "log".
        const files = await folder.getDirectoryHandle('.opaque', { create: true });
        for (const [name, packed] of Object.entries(EARLIER_FILES)) {
            const file = await files.getFileHandle(name, { create: true });
            const bytes = await (await fetch(`data:;base64,${packed}`)).blob();
            await bytes
                .stream()
                .pipeThrough(new DecompressionStream('deflate-raw'))
                .pipeTo(await file.createWritable());
        }
        // The files must be in place before the new worker starts and looks for them.
        await app.restart();

        // open() creates the table if there is none, so files that weren't understood would give
        // an empty list here instead of row 7.
        expect(ids(await (await open('earlier')).execute('SELECT * FROM notes'))).toEqual([7]);
    });

    it('take back a whole batch when one statement fails', async () => {
        const db = await open();
        // The second statement fails, and as statements count from 0 the error names statement 1.
        // Row 1 was already inserted by then and has to go again.
        const batch = db.executeBatch([[INSERT, [1, 'a']], 'INSERT INTO missing VALUES (1)', [INSERT, [3, 'c']]]);

        await expect(batch).rejects.toMatchObject({
            message: 'no such table: missing',
            code: DatabaseErrorCode.STATEMENT,
            statement: 1,
        });
        expect(ids(await db.execute('SELECT * FROM notes'))).toEqual([]);
        expect(await db.executeBatch([])).toEqual([]);
    });

    it('take back changes that are large', async () => {
        const db = await open();
        await db.executeBatch(Array.from({ length: 100 }, (_, id) => [INSERT, [id, 'a'.repeat(10_000)]]));
        // Both requests are sent before either is answered. The batch appends "c" to all 101 rows,
        // about a million characters, and then fails on the id 1. Its changes must vanish, while
        // row 100, written just before by the other request, must stay.
        const results = await Promise.allSettled([
            db.execute(INSERT, [100, 'b']),
            db.executeBatch(["UPDATE notes SET text = text || 'c'", [INSERT, [1, 'again']]]),
        ]);

        expect(results[1]).toMatchObject({ reason: { code: DatabaseErrorCode.CONSTRAINT } });
        const { rows } = await db.execute('SELECT text, count(*) AS count FROM notes GROUP BY text ORDER BY text');
        expect([rows.item(0), rows.item(1)]).toEqual([
            { text: 'a'.repeat(10_000), count: 100 },
            { text: 'b', count: 1 },
        ]);
    });

    it('tell which statement failed, and why', async () => {
        const db = await open();

        await expect(db.execute('SELEC 1')).rejects.toThrow(
            /^SQL failed: SELEC 1, reason: near "SELEC": syntax error$/,
        );
        // The column text is NOT NULL, so this breaks a constraint, while the object in the next
        // line is refused because SQL has no type for it.
        await expect(db.execute(INSERT, [1, null])).rejects.toMatchObject({ code: DatabaseErrorCode.CONSTRAINT });
        await expect(db.execute(INSERT, [1, {} as never])).rejects.toThrow("can't store a value of the type object");
    });

    it('let requests fail alone that came together', async () => {
        const db = await open();
        // Nothing is awaited between the five requests. Row 1 is stored, its repetition fails, and
        // the first batch takes its row 2 back when it fails on the id 1. The query then sees just
        // row 1, since requests run in their order and the batch with 3 and 4 comes after it.
        const results = await Promise.allSettled([
            db.execute(INSERT, [1, 'a']),
            db.execute(INSERT, [1, 'again']),
            db.executeBatch([
                [INSERT, [2, 'b']],
                [INSERT, [1, 'again']],
            ]),
            db.execute('SELECT * FROM notes'),
            db.executeBatch([
                [INSERT, [3, 'c']],
                [INSERT, [4, 'd']],
            ]),
        ]);

        expect(results.map(({ status }) => status)).toEqual([
            'fulfilled',
            'rejected',
            'rejected',
            'fulfilled',
            'fulfilled',
        ]);
        expect(ids((results[3] as PromiseFulfilledResult<SqlResult>).value)).toEqual([1]);
        expect(ids(await db.execute('SELECT * FROM notes'))).toEqual([1, 3, 4]);
    });

    it('store what fits when the disk is too full for something that came with it', async () => {
        const db = await open();
        // Ten pages hold the two short rows but not 200,000 characters, so SQLite itself reports
        // that it is full, without any change to the disk.
        await db.execute('PRAGMA max_page_count = 10');
        const results = await Promise.allSettled([
            db.execute(INSERT, [1, 'a']),
            db.execute(INSERT, [2, 'b'.repeat(200_000)]),
            db.execute(INSERT, [3, 'c']),
        ]);

        // People see it.
        expect(results[1]).toMatchObject({
            reason: { code: DatabaseErrorCode.QUOTA, message: 'There is not enough free space.' },
        });
        expect(ids(await db.execute('SELECT * FROM notes'))).toEqual([1, 3]);
    });

    it.each<[string, (db: DatabaseConnection) => Promise<unknown>]>([
        [
            'a batch failed',
            db =>
                expect(
                    db.executeBatch([
                        [INSERT, [2, 'b']],
                        [INSERT, [1, 'again']],
                    ]),
                ).rejects.toMatchObject({ code: DatabaseErrorCode.CONSTRAINT }),
        ],
        ['they were closed', db => db.close()],
    ])('keep what they take after %s on a full disk', async (name, act) => {
        // On this disk the writes succeed and flush() throws afterwards, so data of a refused
        // change may already be in the files.
        const setFull = useDiskThatFills('fails in the end');
        await app.restart();
        const db = await open(name);
        const update = () => db.execute("UPDATE notes SET text = text || 'b'");
        await db.execute(INSERT, [1, 'a']);
        // Moves row 1 to the database file, so that the log starts empty before the flushes fail.
        await db.execute('PRAGMA wal_checkpoint(TRUNCATE)');

        // setFull() sends a message that may reach the worker after the update does. Such an
        // update still succeeds, the expectation fails, and the next round tries again. Each
        // success appends another "b", so the test looks at the ids alone.
        await vi.waitFor(() => {
            setFull(true);

            return expect(update()).rejects.toMatchObject({ code: DatabaseErrorCode.QUOTA });
        });
        await act(db);
        setFull(false);
        await vi.waitFor(update);
        await db.execute(INSERT, [3, 'c']);

        await app.restart();
        // Row 2 belongs to the batch that failed and must not come back from the log. Row 3 must
        // be there, although it was written after the failed flushes.
        expect(ids(await (await open(name)).execute('SELECT * FROM notes'))).toEqual([1, 3]);
    });

    // Both disks count only growth. In a file of 8,192 bytes, writing 4,096 bytes at 4,096 needs
    // no room and passes, while the same at 8,192 needs 4,096 more and is refused. One disk throws
    // then, the other answers 4,294,967,288 as the number of written bytes.
    it.each(['refuses to grow', 'tells an odd number'] as const)(
        'delete, and store what people write, when the disk has no room at all (%s)',
        async disk => {
            const setFull = useDiskThatFills(disk);
            await app.restart();
            const db = await open(`crowded ${disk}`);
            const text = 'a'.repeat(30_000);
            // Uses the same text as the notes do, so that the table is the only reason why one
            // insert is refused and the other is stored.
            const expectNoRoom = () =>
                expect(db.execute(`INSERT INTO ${WS_CACHE_TABLE} VALUES (?)`, [text])).rejects.toMatchObject({
                    code: DatabaseErrorCode.QUOTA,
                });
            await db.execute(`CREATE TABLE ${WS_CACHE_TABLE} (data TEXT)`);
            await db.execute(INSERT, [1, text]);
            // The databases keep a reserve by then.
            await vi.waitFor(async () => expect(await measureLog(db)).toBe(0));

            // Repeats until the worker knows that the disk is full. Inserts that come earlier
            // still succeed.
            await vi.waitFor(() => {
                setFull(true);

                return expectNoRoom();
            });
            await db.execute('DELETE FROM notes WHERE id = 1');
            // The deletion frees the space of one text, but three of that length follow, so part
            // of the room has to come from the reserve.
            for (const id of [2, 3, 4]) {
                await db.execute(INSERT, [id, text]);
                // Answers of sites don't get what is left.
                await expectNoRoom();
            }
            setFull(false);

            expect(ids(await db.execute('SELECT * FROM notes'))).toEqual([2, 3, 4]);
        },
    );

    it('soon empty their logs, which the next start would have to read', async () => {
        const db = await open();
        await db.execute(INSERT, [1, 'a'.repeat(100_000)]);

        await vi.waitFor(async () => expect(await measureLog(db)).toBe(0));
        // The row shows that the log was moved into the database and not just thrown away.
        expect(ids(await db.execute('SELECT * FROM notes'))).toEqual([1]);
    });

    it('leave nothing of removed accounts on the device', async () => {
        const db = await open(DBNAME);
        const readFiles = async (): Promise<string> => {
            await app.restart();
            const root = await navigator.storage.getDirectory();
            const folder = await root.getDirectoryHandle(app.injector.get(DatabaseMock).store);
            const texts: string[] = [];
            for await (const file of (await folder.getDirectoryHandle('.opaque')).values()) {
                // SQLite keeps text as plain characters, so a name that is left anywhere in a file
                // can be found by a simple search.
                texts.push(await (await (file as FileSystemFileHandle).getFile()).text());
            }

            return texts.join();
        };
        // The long one fills pages of its own, which become free.
        await db.executeBatch([
            [INSERT, [1, 'Ana Prieto']],
            [INSERT, [2, 'Ben Okafor '.repeat(5000)]],
            [INSERT, [3, 'Cleo Marsh']],
        ]);
        // The names have to reach the database file before they are deleted, or the test would
        // show nothing about the pages there. The second wait, after the deletion, is for the log,
        // which could still hold them.
        await vi.waitUntil(async () => !(await measureLog(db)), 3000);
        await db.execute('DELETE FROM notes WHERE id < 3');
        await vi.waitUntil(async () => !(await measureLog(db)), 3000);
        const content = await readFiles();

        // Cleo was not deleted. Finding that name proves that the search works, as an empty or
        // unreadable content would contain neither of the others.
        expect(['Ana', 'Ben', 'Cleo'].filter(name => content.includes(name))).toEqual(['Cleo']);
    });

    it('refuse a value that no worker could receive, and go on with the rest', async () => {
        const db = await open();
        // A function can't be copied into a message to a worker. The next request is made before
        // this one is awaited, so it shows that the failure doesn't take its neighbour along.
        const refused = db.execute(INSERT, [1, (() => 'a') as never]);
        const accepted = db.execute(INSERT, [2, 'b']);

        await expect(refused).rejects.toThrow('could not be cloned');
        expect((await accepted).rowsAffected).toBe(1);
    });

    it('answer after they were closed, and are empty after they were deleted', async () => {
        const db = await open('closed');
        await db.execute(INSERT, [1, 'a']);
        await db.close();
        expect(ids(await db.execute('SELECT * FROM notes'))).toEqual([1]);

        await NativeDatabase.delete('closed');
        // Deleting a database that was never opened resolves as well.
        await NativeDatabase.delete('missing');
        expect(ids(await (await open('closed')).execute('SELECT * FROM notes'))).toEqual([]);
    });

    it('can be as many as the device has accounts, all opened at once', async () => {
        const names = Array.from({ length: 12 }, (_, index) => `account-${index}`);
        const databases = await Promise.all(names.map(name => NativeDatabase.open(name)));
        const write = (): Promise<SqlResult[]> =>
            Promise.all(databases.map(db => db.execute('CREATE TABLE IF NOT EXISTS notes (id INTEGER PRIMARY KEY)')));

        // The first round creates the twelve files at once. After the restart, a new worker has to
        // open them all again, and open() runs a statement on each.
        await write();
        await app.restart();
        await Promise.all(names.map(name => open(name)));
    });

    it('say so when another window has them', async () => {
        const db = await open('shared');
        await db.execute(INSERT, [1, 'a']);
        // A second DatabaseMock starts a worker of its own, as another window would. It needs the
        // injection context for its NgZone, and the same store, set before its first open(), to
        // meet the same files.
        const otherWindow = runInInjectionContext(app.injector, () => new DatabaseMock());
        otherWindow.store = app.injector.get(DatabaseMock).store;

        // Opening succeeds even now. The conflict is reported by the first statement.
        const other = await otherWindow.open('shared');
        await expect(other.execute('SELECT 1')).rejects.toMatchObject({ code: DatabaseErrorCode.IN_USE });
        await otherWindow.ngOnDestroy();

        expect(ids(await db.execute('SELECT * FROM notes'))).toEqual([1]);
    });

    it('are free for another window when the browser keeps the page that was left', async () => {
        const db = await open('left');
        await db.execute(INSERT, [1, 'a']);
        const otherWindow = runInInjectionContext(app.injector, () => new DatabaseMock());
        otherWindow.store = app.injector.get(DatabaseMock).store;

        // The app's DatabaseMock ends its worker on this event, which releases the files. The
        // other one listens only from its first open() on, so the event doesn't touch it.
        window.dispatchEvent(new PageTransitionEvent('pagehide', { persisted: true }));
        expect(ids(await (await otherWindow.open('left')).execute('SELECT * FROM notes'))).toEqual([1]);
        await otherWindow.ngOnDestroy();
        // DatabaseMock still holds the client of the ended worker, so later tests need a new app.
        await app.restart();
    });
});

/** A worker's files that can't grow. */
const refuseToGrow = (refusal: string): string => `
const { write, truncate } = files;
let room = Infinity;
setFull = isFull => { room = isFull ? 0 : Infinity; };
files.write = function (bytes, options) {
    const growth = Math.max(0, options.at + bytes.length - this.getSize());
    if (growth > room) {
        ${refusal}
    }
    room -= growth;

    return write.call(this, bytes, options);
};
files.truncate = function (size) {
    room += this.getSize() - size;
    truncate.call(this, size);
};
`;

/** What a full disk does to the files of a worker. */
const FULL_DISKS = {
    'refuses to grow': refuseToGrow("throw new DOMException('The disk is full.', 'QuotaExceededError');"),
    // Chromium's private windows do: it is -8, without its sign.
    'tells an odd number': refuseToGrow('return 2 ** 32 - 8;'),
    'fails in the end': `
        const { flush } = files;
        let isFull = false;
        setFull = value => { isFull = value; };
        files.flush = function () {
            flush.call(this);
            if (isFull) {
                throw new DOMException('The disk is full.', 'QuotaExceededError');
            }
        };
    `,
};

/** Lets the test say whether the disk of the workers that start from now on is full. */
function useDiskThatFills(disk: keyof typeof FULL_DISKS): (isFull: boolean) => void {
    // A channel name of its own keeps the message from workers of other tests.
    const name = crypto.randomUUID();
    const channel = new BroadcastChannel(name);
    const RealWorker = Worker;

    vi.stubGlobal(
        'Worker',
        class extends RealWorker {
            constructor(url: URL, options: WorkerOptions) {
                // The import runs first and loads the real worker. The lines after it change the
                // methods on the prototype, which reaches file handles whenever they were opened.
                // The chosen disk assigns setFull, and the channel calls it with each message.
                const code = `
                    import '${url.href}';

                    const files = FileSystemSyncAccessHandle.prototype;
                    let setFull;
                    ${FULL_DISKS[disk]}
                    new BroadcastChannel('${name}').onmessage = ({ data }) => setFull(data);
                `;
                super(URL.createObjectURL(new Blob([code], { type: 'text/javascript' })), options);
            }
        },
    );
    // Returns before the worker has the message, so callers must repeat their first request until
    // the disk behaves as they said.
    return isFull => channel.postMessage(isFull);
}
