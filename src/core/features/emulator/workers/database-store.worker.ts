import type { OpenStoreMessage } from './database-messages';
import { FilePool } from './file-pool.worker';
import { OpenDatabase } from './open-database.worker';
import { useFiles } from './sqlite-files.worker';
import { Sqlite, SQLITE, SqliteError } from './sqlite.worker';

/** How long a page that was reloaded may take to let go of the databases. */
const RELEASE_TIME = 3000;

/** What one database needs at most: itself, its log, and a journal while it is created. */
const FILES_PER_DATABASE = 3;

/** The databases in one folder. */
export class DatabaseStore {
    private readonly databases = new Map<string, OpenDatabase>();

    private constructor(
        private readonly sqlite: Sqlite,
        private readonly files: FilePool,
    ) {}

    static async open({ store, wasmUrl }: OpenStoreMessage): Promise<DatabaseStore> {
        const [sqlite, files] = await Promise.all([loadSqlite(wasmUrl), openFiles(store)]);
        useFiles(sqlite, files);

        return new DatabaseStore(sqlite, files);
    }

    async getDatabase(name: string): Promise<OpenDatabase> {
        const open = this.databases.get(name);
        if (open) {
            return open;
        }

        // Those that are open already may still need files that they don't have yet.
        const names = new Set([path(name), ...this.files.names.map(file => file.replace(/-(wal|journal)$/, ''))]);
        await this.files.reserve(names.size * FILES_PER_DATABASE);

        const opened = new OpenDatabase(this.sqlite, path(name), this.files);
        this.databases.set(name, opened);

        return opened;
    }

    /** Moves what the logs hold into the databases. Opening a database reads its whole log, and the first page waits for it. */
    emptyLogs(): void {
        this.databases.forEach(database => database.emptyLog());
        this.files.keepSpareRoom();
    }

    close(name: string): void {
        this.databases.get(name)?.close();
        this.databases.delete(name);
    }

    delete(name: string): void {
        this.close(name);
        this.files.delete(path(name));
        this.files.delete(`${path(name)}-wal`);
    }
}

function path(name: string): string {
    return `/${encodeURIComponent(name)}`;
}

async function loadSqlite(url: string): Promise<Sqlite> {
    const code = await WebAssembly.compileStreaming(fetch(url)).catch(async () => {
        // Compiling while it arrives needs the type "application/wasm", which not every server knows.
        const response = await fetch(url);

        return WebAssembly.compile(await response.arrayBuffer());
    });

    return new Sqlite(code);
}

/** Opens the files for this worker as long as it lives. Fails when another window of the app has them. */
async function openFiles(store: string): Promise<FilePool> {
    const deadline = Date.now() + RELEASE_TIME;
    const reservation = reserveFolder(store);
    // Without a folder, that is the reason to tell.
    reservation.catch(() => undefined);
    const folder = await findFolder(store);
    await reservation;

    // The browser may need a moment to release the files of a page that has just gone.
    for (;;) {
        try {
            return await FilePool.open(folder);
        } catch (error) {
            if (Date.now() > deadline) {
                throw error;
            }
            await new Promise(resolve => setTimeout(resolve, 50));
        }
    }
}

async function findFolder(store: string): Promise<FileSystemDirectoryHandle> {
    try {
        const root = await navigator.storage.getDirectory();
        const folder = await root.getDirectoryHandle(store, { create: true });

        return await folder.getDirectoryHandle('.opaque', { create: true });
    } catch (error) {
        const { message, name } = error as Error;

        throw name === 'QuotaExceededError'
            ? new SqliteError(message, SQLITE.FULL)
            : new SqliteError(`The browser gives no private storage: ${message}`, SQLITE.CANTOPEN);
    }
}

async function reserveFolder(store: string): Promise<void> {
    await new Promise<void>((resolve, reject) => {
        const hold = () => {
            resolve();

            return new Promise<never>(() => undefined);
        };

        navigator.locks
            .request(`databases:${store}`, { signal: AbortSignal.timeout(RELEASE_TIME) }, hold)
            .catch(() => reject(new SqliteError('Another window has the databases.', SQLITE.BUSY)));
    });
}
