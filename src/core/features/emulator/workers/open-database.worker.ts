import type { Database, Sqlite3Static } from '@sqlite.org/sqlite-wasm';
import type { SqlStatement } from '@core/native/database';
import type { DatabaseReply, StatementsRequest, TransferredError, TransferredResult } from './database-messages';
import { SqliteStatement } from './sqlite-statement.worker';

/** Runs the statements of one database. */
export class OpenDatabase {
    constructor(
        private readonly sqlite: Sqlite3Static,
        private readonly database: Database,
    ) {}

    close(): void {
        this.database.close();
    }

    emptyLog(): void {
        this.database.exec('PRAGMA wal_checkpoint(TRUNCATE)');
    }

    /**
     * Answers requests that came together. They share one transaction, so that the disk is waited for once;
     * each still fails alone.
     */
    run(requests: StatementsRequest[]): DatabaseReply[] {
        const prepared = new Map<string, SqliteStatement>();

        try {
            return this.asOne(requests.length, () =>
                requests.map(({ id, statements }) => {
                    try {
                        return { id, results: this.asOne(statements.length, () => this.runAll(statements, prepared)) };
                    } catch (error) {
                        if (requests.length > 1 && !this.inTransaction()) {
                            throw error;
                        }

                        return { id, error: describe(error) };
                    }
                }),
            );
        } catch {
            // A full disk refuses them together, but may take some.
            return requests.flatMap(request => this.run([request]));
        } finally {
            prepared.forEach(statement => statement.finalize());
        }
    }

    /** Takes back everything when one of several steps fails. A single step does so by itself. */
    private asOne<T>(steps: number, run: () => T): T {
        if (steps < 2) {
            return run();
        }

        this.database.exec('SAVEPOINT step');

        try {
            const result = run();
            this.database.exec('RELEASE step');

            return result;
        } catch (error) {
            // Some failures, like a full disk, have already ended the transaction.
            if (this.inTransaction()) {
                this.database.exec('ROLLBACK TO step; RELEASE step');
            }

            throw error;
        }
    }

    private inTransaction(): boolean {
        const { sqlite3_get_autocommit } = this.sqlite.capi as unknown as Record<
            string,
            (database: Database) => number
        >;

        return !sqlite3_get_autocommit(this.database);
    }

    private runAll(statements: SqlStatement[], prepared: Map<string, SqliteStatement>): TransferredResult[] {
        return statements.map((statement, position) => {
            const [sql, params] = typeof statement === 'string' ? [statement] : statement;

            try {
                let ready = prepared.get(sql);
                if (!ready) {
                    ready = new SqliteStatement(this.sqlite, this.database, sql);
                    prepared.set(sql, ready);
                }

                return ready.run(params);
            } catch (error) {
                throw Object.assign(error as Error, { statement: position });
            }
        });
    }
}

/** Strips what SQLite's wrapper puts in front of the message. */
export function describe(error: unknown): TransferredError {
    const { message, resultCode, statement } = error as TransferredError;

    return { message: message.replace(/^SQLITE_\w+: sqlite3 result code \d+: /, ''), resultCode, statement };
}
