import type { SqlStatement, SqlValue } from '@core/native/database';

/** The folder of the databases in the origin private file system. */
export const DATABASES_FOLDER = 'databases';

/** The path of SQLite's WebAssembly file in the built app. */
export const SQLITE_PATH = 'assets/sqlite/sqlite3.wasm';

declare global {
    interface Window {
        /**
         * The worker that the built `index.html` starts, so that the databases open while the app's scripts are still
         * loading.
         */
        earlyDatabaseWorker?: Worker;
    }
}

/** First message to the worker. */
export interface OpenStoreMessage {
    /** The folder of the databases in the origin private file system. */
    store: string;
    /** The URL of SQLite's WebAssembly file. */
    wasmUrl: string;
}

/** Statements that succeed or fail as one. An empty list only opens the database. */
export interface StatementsRequest {
    id: number;
    database: string;
    statements: SqlStatement[];
}

export interface DatabaseRequest {
    id: number;
    database: string;
    action: 'close' | 'delete';
}

export type DatabaseWorkerMessage = OpenStoreMessage | StatementsRequest[] | DatabaseRequest;

/** The result of a statement. Rows are arrays, so that the column names are transferred only once. */
export interface TransferredResult {
    columns: string[];
    rows: SqlValue[][];
    rowsAffected: number;
    insertId: number;
}

export interface TransferredError {
    message: string;
    /** SQLite's result code. */
    resultCode?: number;
    /** Position of the failed statement. */
    statement?: number;
}

export interface DatabaseReply {
    id: number;
    results?: TransferredResult[];
    error?: TransferredError;
}
