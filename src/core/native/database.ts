import { makeSingleton } from '@core/singletons/singletons';

/** What a column can hold. */
export type SqlValue = string | number | null;

/** A statement alone, or with the values for its "?" markers. */
export type SqlStatement = string | [sql: string, params?: SqlValue[]];

export interface SqlResult {
    rows: {
        length: number;
        /** One row as a record of column names and values. */
        item(index: number): Record<string, SqlValue>;
    };
    rowsAffected: number;
    /** Row id of the last row inserted. */
    insertId?: number;
}

/** Kinds of failures, under the numbers that the SQLite plug-ins of phones give them. */
export enum DatabaseErrorCode {
    UNKNOWN = 0,
    /** The device has no space left. */
    QUOTA = 4,
    /** The statement can't run on this database: wrong syntax, a missing table, a column that exists already. */
    STATEMENT = 5,
    CONSTRAINT = 6,
    /** Another window of the app holds the databases. Waiting doesn't help: the user has to close it. */
    IN_USE = 100,
    /** The device gives the app no place for databases, for instance in a private window of some browsers. */
    NO_STORAGE = 101,
}

export class DatabaseError extends Error {
    override name = 'DatabaseError';

    constructor(
        message: string,
        readonly code: DatabaseErrorCode,
        /** Position of the statement that failed in its batch. */
        readonly statement?: number,
    ) {
        super(message);
    }
}

/** An open database. Statements run in the order of the calls, also those of several connections to one database. */
export interface DatabaseConnection {
    execute(sql: string, params?: SqlValue[]): Promise<SqlResult>;

    /** Runs all statements, or none when one fails. */
    executeBatch(statements: SqlStatement[]): Promise<SqlResult[]>;

    /** Frees what the open database holds. The next statement opens it again. */
    close(): Promise<void>;
}

/** The SQLite databases of the device. Failures are `DatabaseError`s. */
export abstract class CoreNativeDatabase {
    /** The first statement opens the database, or creates it. */
    abstract open(name: string): Promise<DatabaseConnection>;

    /** Deletes the database with all it holds; a missing one counts as deleted. */
    abstract delete(name: string): Promise<void>;
}

export const NativeDatabase = makeSingleton(CoreNativeDatabase);
