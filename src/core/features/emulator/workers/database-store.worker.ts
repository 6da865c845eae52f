import sqlite3InitModule, { type SAHPoolUtil, type Sqlite3Static } from '@sqlite.org/sqlite-wasm';
import type { OpenStoreMessage } from './database-messages';
import { OpenDatabase } from './open-database.worker';

/** SQLite's result code for a database that somebody else holds. */
const SQLITE_BUSY = 5;

/** How long a page that was reloaded may take to let go of the databases. */
const RELEASE_TIME = 3000;

/** What one database needs at most: itself, its log, and a journal while it is created. */
const FILES_PER_DATABASE = 3;

/** The databases in one folder. */
export class DatabaseStore {
    private readonly databases = new Map<string, OpenDatabase>();

    private constructor(
        private readonly sqlite: Sqlite3Static,
        private readonly files: SAHPoolUtil,
    ) {}

    static async open({ store, wasmUrl }: OpenStoreMessage): Promise<DatabaseStore> {
        const [sqlite] = await Promise.all([loadSqlite(wasmUrl), reserveFolder(store)]);
        const deadline = Date.now() + RELEASE_TIME;

        // The browser may need a moment to release the files of a page that has just gone.
        for (;;) {
            try {
                const options = { directory: store, forceReinitIfPreviouslyFailed: true };

                return new DatabaseStore(sqlite, await sqlite.installOpfsSAHPoolVfs(options));
            } catch (error) {
                if (Date.now() > deadline) {
                    throw error;
                }
                await new Promise(resolve => setTimeout(resolve, 50));
            }
        }
    }

    async getDatabase(name: string): Promise<OpenDatabase> {
        const open = this.databases.get(name);
        if (open) {
            return open;
        }

        // Those that are open already may still need files that they don't have yet.
        const names = new Set([
            path(name),
            ...this.files.getFileNames().map(file => file.replace(/-(wal|journal)$/, '')),
        ]);
        await this.files.reserveMinimumCapacity(names.size * FILES_PER_DATABASE);

        const database = new this.files.OpfsSAHPoolDb(path(name));
        // Large pages mean few accesses to the file, and in private windows each access is slow.
        // The log works here only with exclusive locking. FULL lets each commit survive a power failure.
        database.exec(`
            PRAGMA page_size = 8192;
            PRAGMA locking_mode = exclusive;
            PRAGMA journal_mode = wal;
            PRAGMA synchronous = full;
            PRAGMA temp_store = memory;
        `);

        const opened = new OpenDatabase(this.sqlite, database);
        this.databases.set(name, opened);

        return opened;
    }

    /** Moves what the logs hold into the databases. Opening a database reads its whole log, and the first page waits for it. */
    emptyLogs(): void {
        this.databases.forEach(database => database.emptyLog());
    }

    close(name: string): void {
        this.databases.get(name)?.close();
        this.databases.delete(name);
    }

    delete(name: string): void {
        this.close(name);
        this.files.unlink(path(name));
        this.files.unlink(`${path(name)}-wal`);
    }
}

function path(name: string): string {
    return `/${encodeURIComponent(name)}`;
}

async function loadSqlite(wasmUrl: string): Promise<Sqlite3Static> {
    // Failures reach the caller; SQLite would also print them, with the values of the statement.
    const silence = { debug: () => undefined, log: () => undefined, warn: () => undefined, error: () => undefined };
    Object.assign(globalThis, { sqlite3ApiConfig: silence });

    // When SQLite can't open one of its files, it deletes the whole folder, and with it all that the user has.
    const { removeEntry } = FileSystemDirectoryHandle.prototype;
    FileSystemDirectoryHandle.prototype.removeEntry = async function (name, options) {
        if (options?.recursive) {
            throw new Error('Databases are not deleted.');
        }
        await removeEntry.call(this, name, options);
    };

    return sqlite3InitModule({ locateFile: () => wasmUrl } as Parameters<typeof sqlite3InitModule>[0]);
}

/** Keeps the folder for this worker as long as it lives. Fails when another window of the app has it. */
async function reserveFolder(store: string): Promise<void> {
    await new Promise<void>((resolve, reject) => {
        const hold = () => {
            resolve();

            return new Promise<never>(() => undefined);
        };

        navigator.locks
            .request(`databases:${store}`, { signal: AbortSignal.timeout(RELEASE_TIME) }, hold)
            .catch(() =>
                reject(Object.assign(new Error('Another window has the databases.'), { resultCode: SQLITE_BUSY })),
            );
    });
}
