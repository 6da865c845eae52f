/*
 * Runs SQL in a worker under the name of a database and turns the compact answers into results
 * whose rows are objects. Single statements go the same way as batches, as a list of one, but only
 * their errors get a new text.
 */
import {
    type DatabaseConnection,
    DatabaseError,
    DatabaseErrorCode,
    type SqlResult,
    type SqlStatement,
    type SqlValue,
} from '@core/native/database';
import type { TransferredResult } from '../workers/database-messages';
import type { DatabaseWorkerClient } from './database-worker-client';

/** One of the browser's databases. */
export class SQLiteDBMock implements DatabaseConnection {
    constructor(
        private readonly name: string,
        private readonly worker: DatabaseWorkerClient,
    ) {}

    async execute(sql: string, params?: SqlValue[]): Promise<SqlResult> {
        try {
            const [result] = await this.worker.run(this.name, [[sql, params]]);

            return toSqlResult(result);
        } catch (error) {
            // The code goes on unchanged, so callers can still tell a full disk from the rest.
            const { message, code } = error as DatabaseError;
            // People can do something about a full disk. The rest is for developers.
            const text =
                code === DatabaseErrorCode.QUOTA
                    ? 'There is not enough free space.'
                    : `SQL failed: ${sql}, reason: ${message}`;

            throw new DatabaseError(text, code);
        }
    }

    /**
     * Errors of the worker reach the caller as they are.
     */
    async executeBatch(statements: SqlStatement[]): Promise<SqlResult[]> {
        const results = await this.worker.run(this.name, statements);

        return results.map(toSqlResult);
    }

    async close(): Promise<void> {
        await this.worker.handle(this.name, 'close');
    }
}

function toSqlResult({ columns, rows, rowsAffected, insertId }: TransferredResult): SqlResult {
    return {
        rows: {
            length: rows.length,
            // Builds an object only when a row is asked for: columns id and name with the row [7,
            // "a"] give { id: 7, name: "a" }. Of two columns with the same name the last one wins.
            item: index => Object.fromEntries(columns.map((column, position) => [column, rows[index][position]])),
        },
        rowsAffected,
        insertId,
    };
}
