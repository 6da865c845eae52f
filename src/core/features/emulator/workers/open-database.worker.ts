import type { SqlStatement } from '@core/native/database';
import { DBNAME } from '@core/services/database/app';
import { WS_CACHE_TABLE } from '@core/services/database/ws-cache';
import type { DatabaseReply, StatementsRequest, TransferredError, TransferredResult } from './database-messages';
import type { FilePool } from './file-pool.worker';
import { SqliteStatement } from './sqlite-statement.worker';
import { type Sqlite, SQLITE } from './sqlite.worker';

/** The longest request, in characters, that may use the spare space of a full disk. The longest essay is shorter. */
const MAX_WORK_LENGTH = 200_000;

/** Runs the statements of one database. */
export class OpenDatabase {
    /** The pointer to SQLite's connection object. */
    private readonly database: number;

    constructor(
        private readonly sqlite: Sqlite,
        path: string,
        private readonly files: Pick<FilePool, 'keepSpareSpace' | 'releaseSpareSpace'>,
    ) {
        const name = sqlite.placeText(path);
        const result = sqlite.place(new Uint8Array(4));
        const { sqlite3_open_v2, sqlite3_extended_result_codes } = sqlite.functions;

        const resultCode = sqlite3_open_v2(name, result, SQLITE.OPEN_READWRITE | SQLITE.OPEN_CREATE, 0);
        this.database = sqlite.readNumber(result);
        sqlite.free(name);
        sqlite.free(result);

        try {
            sqlite.check(resultCode, this.database);
            sqlite3_extended_result_codes(this.database, 1);
            // Large pages mean fewer file accesses, each of which is slow in private windows.
            // Without shared memory, the write-ahead log needs exclusive locking. FULL makes commits survive a power
            // failure.
            this.execute(`
                PRAGMA page_size = 8192;
                PRAGMA locking_mode = exclusive;
                PRAGMA journal_mode = wal;
                PRAGMA synchronous = full;
                PRAGMA temp_store = memory;
            `);
            if (path === `/${DBNAME}`) {
                // Removed accounts leave nothing in free pages. Other databases are deleted with their account, and
                // overwriting what they had cached would take seconds.
                this.execute('PRAGMA secure_delete = on');
            }
        } catch (error) {
            this.close();

            throw error;
        }
    }

    close(): void {
        this.sqlite.functions['sqlite3_close_v2'](this.database);
    }

    checkpoint(): void {
        const empty = () => this.execute('PRAGMA wal_checkpoint(TRUNCATE)');

        try {
            empty();
        } catch (error) {
            if (!isFull(error)) {
                throw error;
            }
            this.withSpareSpace(empty);
        }
    }

    /**
     * Runs a batch of requests. They share one transaction, so that the disk is flushed only once, but each request
     * succeeds or fails independently.
     */
    run(requests: StatementsRequest[]): DatabaseReply[] {
        const prepared = new Map<string, SqliteStatement>();

        try {
            return this.runAtomically(requests.length, () =>
                requests.map(({ id, statements }) => {
                    try {
                        return {
                            id,
                            results: this.runAtomically(statements.length, () => this.runAll(statements, prepared)),
                        };
                    } catch (error) {
                        if (requests.length > 1 && !this.inTransaction()) {
                            throw error;
                        }
                        if (requests.length === 1 && isFull(error) && mayBeUserWork(statements)) {
                            const reply = this.withSpareSpace(() => this.run(requests)[0]);
                            if (reply) {
                                return reply;
                            }
                        }

                        return { id, error: describe(error) };
                    }
                }),
            );
        } catch {
            // The shared transaction has failed, as on a full disk. Some of the requests may still succeed on their
            // own.
            return requests.flatMap(request => this.run([request]));
        } finally {
            prepared.forEach(statement => statement.finalize());
        }
    }

    /**
     * Releases the spare disk space and calls `run`, or does nothing if there is no spare space. Afterwards reserves
     * what is left again, so that cached responses don't fill it.
     */
    private withSpareSpace<T>(run: () => T): T | undefined {
        if (!this.files.releaseSpareSpace()) {
            return undefined;
        }

        try {
            return run();
        } finally {
            this.files.keepSpareSpace();
        }
    }

    /** Rolls back all steps if one of them fails. A single step is atomic already and needs no savepoint. */
    private runAtomically<T>(steps: number, run: () => T): T {
        if (steps < 2) {
            return run();
        }

        const isNested = this.inTransaction();
        this.execute('SAVEPOINT step');

        try {
            const result = run();
            this.execute('RELEASE step');

            return result;
        } catch (error) {
            this.rollBack(isNested);

            throw error;
        }
    }

    /** Rolls back a failed savepoint. Its transaction must not stay open, or later writes would never be committed. */
    private rollBack(isNested: boolean): void {
        try {
            // Releasing the outermost savepoint is a commit, which fails on a full disk.
            this.execute(isNested ? 'ROLLBACK TO step; RELEASE step' : 'ROLLBACK');
        } catch {
            // Some failures, like a full disk, have already ended the transaction.
            if (this.inTransaction()) {
                this.execute('ROLLBACK');
            }
        }
    }

    private execute(sql: string): void {
        const text = this.sqlite.placeText(sql);
        const resultCode = this.sqlite.functions['sqlite3_exec'](this.database, text, 0, 0, 0);
        this.sqlite.free(text);
        this.sqlite.check(resultCode, this.database);
    }

    private inTransaction(): boolean {
        return !this.sqlite.functions['sqlite3_get_autocommit'](this.database);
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

function isFull(error: unknown): boolean {
    return (error as TransferredError).resultCode === SQLITE.FULL;
}

/**
 * Whether the statements may store the user's work. Cached responses don't count, because they can be requested again.
 */
function mayBeUserWork(statements: SqlStatement[]): boolean {
    const text = String(statements);

    return text.length <= MAX_WORK_LENGTH && !text.includes(`INTO ${WS_CACHE_TABLE}`);
}

export function describe(error: unknown): TransferredError {
    const { message, resultCode, statement } = error as TransferredError;

    return { message, resultCode, statement };
}
