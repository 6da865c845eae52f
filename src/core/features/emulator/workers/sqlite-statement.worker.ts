/*
 * Compiles one SQL text for an open SQLite connection and runs it, turning the rows into plain
 * JavaScript values. The constructor prepares the statement once; each run then binds the
 * parameters, steps through the rows and resets the statement for the next run. Bound strings live
 * in SQLite's memory, which this code allocates and has to free itself. The owner must call
 * `finalize` once at the end and not run the statement afterwards.
 */
import type { SqlValue } from '@core/native/database';
import type { TransferredResult } from './database-messages';
import { type Sqlite, SQLITE, SqliteType } from './sqlite.worker';

const encoder = new TextEncoder();

/** A prepared statement, which can be run repeatedly with different parameters. */
export class SqliteStatement {
    private readonly address: number;
    /** The addresses of the bound strings. They are freed when SQLite has finished running the statement. */
    private texts: number[] = [];

    constructor(
        private readonly sqlite: Sqlite,
        private readonly database: number,
        sql: string,
    ) {
        const text = sqlite.placeText(sql);
        const result = sqlite.place(new Uint8Array(4));

        try {
            // Length -1 makes SQLite read up to the terminating zero. With 0 as the last argument,
            // SQL after the first statement is ignored without an error.
            this.check(sqlite.functions['sqlite3_prepare_v2'](database, text, -1, result, 0));
            this.address = sqlite.readNumber(result);
        } finally {
            sqlite.free(text);
            sqlite.free(result);
        }
    }

    run(params: SqlValue[] = []): TransferredResult {
        const { sqlite, address, database } = this;
        const {
            sqlite3_step,
            sqlite3_reset,
            sqlite3_clear_bindings,
            sqlite3_column_count,
            sqlite3_column_name,
            sqlite3_total_changes,
            sqlite3_last_insert_rowid,
        } = sqlite.functions;
        // The counter covers the whole connection, so the difference belongs to this run: 40
        // before and 43 after give 3, and a plain SELECT gives 0.
        const changesBefore = sqlite3_total_changes(database);
        const rows: SqlValue[][] = [];

        try {
            params.forEach((value, index) => this.check(this.bind(index + 1, value)));

            // The first step may recompile the statement after a schema change, so the columns are
            // read after it.
            let state = sqlite3_step(address);
            const columns = Array.from({ length: sqlite3_column_count(address) }, (_, column) =>
                sqlite.readText(sqlite3_column_name(address, column)),
            );
            for (; state === SQLITE.ROW; state = sqlite3_step(address)) {
                rows.push(columns.map((_, column) => this.read(column)));
            }
            if (state !== SQLITE.DONE) {
                this.check(state);
            }

            // `insertId` is also connection-wide: if this statement inserts nothing, it still
            // holds the row ID of an earlier insert.
            return {
                columns,
                rows,
                rowsAffected: sqlite3_total_changes(database) - changesBefore,
                insertId: Number(sqlite3_last_insert_rowid(database)),
            };
        } finally {
            // The strings may be freed only once the statement is reset and no longer refers to
            // them.
            sqlite3_reset(address);
            sqlite3_clear_bindings(address);
            this.texts.forEach(text => sqlite.free(text));
            this.texts = [];
        }
    }

    finalize(): void {
        this.sqlite.functions['sqlite3_finalize'](this.address);
    }

    private check(resultCode: number): void {
        this.sqlite.check(resultCode, this.database);
    }

    private bind(position: number, value: SqlValue | undefined): number {
        const { address, sqlite } = this;
        const { sqlite3_bind_null, sqlite3_bind_text, sqlite3_bind_int64, sqlite3_bind_double } = sqlite.functions;

        if (value === null || value === undefined) {
            return sqlite3_bind_null(address, position);
        }
        if (typeof value === 'string') {
            const bytes = encoder.encode(value);
            // An empty string needs an address too, or SQLite would store it as NULL.
            const text = sqlite.place(bytes);
            this.texts.push(text);

            // The last argument, 0, tells SQLite not to copy the text. The length counts bytes, so
            // "é" has 2.
            return sqlite3_bind_text(address, position, text, bytes.length, 0);
        }
        if (typeof value !== 'number') {
            throw new TypeError(`Databases can't store a value of the type ${typeof value}.`);
        }

        // 5 is bound as an integer, 2.5 and 2 ** 53 as floating-point numbers.
        return Number.isSafeInteger(value)
            ? sqlite3_bind_int64(address, position, BigInt(value))
            : sqlite3_bind_double(address, position, value);
    }

    private read(column: number): SqlValue {
        const { address, sqlite } = this;
        const { sqlite3_column_type, sqlite3_column_double, sqlite3_column_blob, sqlite3_column_bytes } =
            sqlite.functions;

        switch (sqlite3_column_type(address, column)) {
            case SqliteType.NULL:
                return null;
            case SqliteType.INTEGER:
            case SqliteType.FLOAT:
                // Integers beyond 2 ** 53 may lose precision here.
                return sqlite3_column_double(address, column);
            default:
                // Blobs are decoded as text too.
                return sqlite.readText(sqlite3_column_blob(address, column), sqlite3_column_bytes(address, column));
        }
    }
}
