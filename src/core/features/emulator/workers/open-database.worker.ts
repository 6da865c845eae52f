import type { SqlStatement } from '@core/native/database';
import { WS_CACHE_TABLE } from '@core/services/database/ws-cache';
import type { DatabaseReply, StatementsRequest, TransferredError, TransferredResult } from './database-messages';
import type { FilePool } from './file-pool.worker';
import { SqliteStatement } from './sqlite-statement.worker';
import { type Sqlite, SQLITE } from './sqlite.worker';

/** How many characters a request may have that can use the spare room of a full disk. The longest essay has fewer. */
const LONGEST_WORK = 200_000;

/** Runs the statements of one database. */
export class OpenDatabase {
    /** SQLite's address of it. */
    private readonly database: number;

    constructor(
        private readonly sqlite: Sqlite,
        path: string,
        private readonly files: Pick<FilePool, 'keepSpareRoom' | 'releaseSpareRoom'>,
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
            // Large pages mean few accesses to the file, and in private windows each access is slow.
            // The log works here only with exclusive locking. FULL lets each commit survive a power failure.
            this.execute(`
                PRAGMA page_size = 8192;
                PRAGMA locking_mode = exclusive;
                PRAGMA journal_mode = wal;
                PRAGMA synchronous = full;
                PRAGMA temp_store = memory;
            `);
        } catch (error) {
            this.close();

            throw error;
        }
    }

    close(): void {
        this.sqlite.functions['sqlite3_close_v2'](this.database);
    }

    emptyLog(): void {
        const empty = () => this.execute('PRAGMA wal_checkpoint(TRUNCATE)');

        try {
            empty();
        } catch (error) {
            if (!isFull(error)) {
                throw error;
            }
            this.withSpareRoom(empty);
        }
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
                        if (requests.length === 1 && isFull(error) && isWork(statements)) {
                            const reply = this.withSpareRoom(() => this.run(requests)[0]);
                            if (reply) {
                                return reply;
                            }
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

    /** Does nothing when there is none. What is left of it is kept again, or answers of sites would fill it. */
    private withSpareRoom<T>(run: () => T): T | undefined {
        if (!this.files.releaseSpareRoom()) {
            return undefined;
        }

        try {
            return run();
        } finally {
            this.files.keepSpareRoom();
        }
    }

    /** Takes back everything when one of several steps fails. A single step does so by itself. */
    private asOne<T>(steps: number, run: () => T): T {
        if (steps < 2) {
            return run();
        }

        const isPart = this.inTransaction();
        this.execute('SAVEPOINT step');

        try {
            const result = run();
            this.execute('RELEASE step');

            return result;
        } catch (error) {
            this.takeBack(isPart);

            throw error;
        }
    }

    /** No transaction may stay open without an owner: it would swallow what is written later. */
    private takeBack(isPart: boolean): void {
        try {
            // To release the outermost step is to write, which a full disk refuses.
            this.execute(isPart ? 'ROLLBACK TO step; RELEASE step' : 'ROLLBACK');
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

/** Whether somebody may have written it. Answers of sites come again. */
function isWork(statements: SqlStatement[]): boolean {
    const text = String(statements);

    return text.length <= LONGEST_WORK && !text.includes(`INTO ${WS_CACHE_TABLE}`);
}

export function describe(error: unknown): TransferredError {
    const { message, resultCode, statement } = error as TransferredError;

    return { message, resultCode, statement };
}
