import type { SqlStatement, SqlValue } from '@core/native/database';

/** Where the app keeps its databases, in the storage of its origin. */
export const DATABASES_FOLDER = 'databases';

/** Where the app has SQLite's compiled code. */
export const SQLITE_PATH = 'assets/sqlite/sqlite3.wasm';

declare global {
    interface Window {
        /** The built page has started it, so that the databases open while the browser still reads the app's code. */
        earlyDatabaseWorker?: Worker;
    }
}

/** First message to the worker. */
export interface OpenStoreMessage {
    /** Folder of the databases, in the storage of the app's origin. */
    store: string;
    /** Address of SQLite's compiled code. */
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

/** Column names travel once a result, not once a row. */
export interface TransferredResult {
    columns: string[];
    rows: SqlValue[][];
    rowsAffected: number;
    insertId: number;
}

export interface TransferredError {
    message: string;
    /** SQLite's own number for the failure. */
    resultCode?: number;
    /** Position of the failed statement. */
    statement?: number;
}

export interface DatabaseReply {
    id: number;
    results?: TransferredResult[];
    error?: TransferredError;
}
