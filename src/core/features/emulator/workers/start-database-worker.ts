import { type OpenStoreMessage, SQLITE_PATH } from './database-messages';

/** Starts the worker that owns the databases of a folder in the browser's private storage. */
export function startDatabaseWorker(store: string): Worker {
    const worker = new Worker(new URL('./database.worker', import.meta.url), { type: 'module' });
    const wasmUrl = new URL(SQLITE_PATH, document.baseURI).href;
    worker.postMessage({ store, wasmUrl } satisfies OpenStoreMessage);

    return worker;
}
