import type { OpenStoreMessage } from './database-messages';
import { FilePool } from './file-pool.worker';
import { OpenDatabase } from './open-database.worker';
import { useFiles } from './sqlite-files.worker';
import { Sqlite, SQLITE, SqliteError } from './sqlite.worker';

/** How long to wait for a previous page, as after a reload, to release the databases, in milliseconds. */
const RELEASE_TIMEOUT = 3000;

/**
 * A database needs at most three files: its main file, its write-ahead log, and a journal while it is being created.
 */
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

        // Reserves files for all databases, because those that are already open may not have created their logs yet.
        const names = new Set([path(name), ...this.files.names.map(file => file.replace(/-(wal|journal)$/, ''))]);
        await this.files.reserve(names.size * FILES_PER_DATABASE);

        const opened = new OpenDatabase(this.sqlite, path(name), this.files);
        this.databases.set(name, opened);

        return opened;
    }

    /**
     * Moves the write-ahead logs into the databases. This speeds up the next start: opening a database reads its whole
     * log, and the first page waits for that.
     */
    checkpointLogs(): void {
        this.databases.forEach(database => database.checkpoint());
        this.files.keepSpareSpace();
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
        // Streaming compilation needs the content type "application/wasm", which not every server sends.
        const response = await fetch(url);

        return WebAssembly.compile(await response.arrayBuffer());
    });

    return new Sqlite(code);
}

/** Opens the files exclusively for the lifetime of this worker. Fails if another window of the app has them open. */
async function openFiles(store: string): Promise<FilePool> {
    const deadline = Date.now() + RELEASE_TIMEOUT;
    const reservation = reserveFolder(store);
    // Avoids an unhandled rejection: if `findFolder` fails as well, its error is the one to report.
    reservation.catch(() => undefined);
    const folder = await findFolder(store);
    await reservation;

    // The browser may need a moment to release the files of a page that has just closed.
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
            .request(`databases:${store}`, { signal: AbortSignal.timeout(RELEASE_TIMEOUT) }, hold)
            .catch(() => reject(new SqliteError('Another window has the databases.', SQLITE.BUSY)));
    });
}
