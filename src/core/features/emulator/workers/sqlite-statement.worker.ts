import type { Database, PreparedStatement, Sqlite3Static } from '@sqlite.org/sqlite-wasm';
import type { SqlValue } from '@core/native/database';
import type { TransferredResult } from './database-messages';

const encoder = new TextEncoder();
const decoder = new TextDecoder('utf-8', { ignoreBOM: true });

/**
 * A statement that can run again and again with other values.
 * It calls SQLite's compiled functions directly: through the package's wrapper, each value takes several times as long,
 * and texts end at their first zero character.
 */
export class SqliteStatement {
    private readonly functions: Record<string, (...args: (number | bigint)[]) => number>;
    private readonly prepared: PreparedStatement;
    private readonly pointer: number;

    constructor(
        private readonly sqlite: Sqlite3Static,
        private readonly database: Database,
        sql: string,
    ) {
        this.functions = sqlite.wasm.exports;
        this.prepared = database.prepare(sql);
        this.pointer = this.prepared.pointer as number;
    }

    run(params: SqlValue[] = []): TransferredResult {
        const { sqlite3_step, sqlite3_reset, sqlite3_clear_bindings } = this.functions;
        const changesBefore = this.database.changes(true);
        const rows: SqlValue[][] = [];

        try {
            params.forEach((value, index) => this.check(this.bind(index + 1, value)));

            let state = sqlite3_step(this.pointer);
            const columns = this.prepared.columnCount ? this.prepared.getColumnNames() : [];
            for (; state === this.sqlite.capi.SQLITE_ROW; state = sqlite3_step(this.pointer)) {
                rows.push(columns.map((_, column) => this.read(column)));
            }
            if (state !== this.sqlite.capi.SQLITE_DONE) {
                this.check(state);
            }

            return {
                columns,
                rows,
                rowsAffected: this.database.changes(true) - changesBefore,
                insertId: Number(this.functions.sqlite3_last_insert_rowid(this.database.pointer as number)),
            };
        } finally {
            sqlite3_reset(this.pointer);
            sqlite3_clear_bindings(this.pointer);
        }
    }

    finalize(): void {
        this.prepared.finalize();
    }

    private check(resultCode: number): void {
        this.database.checkRc(resultCode);
    }

    private bind(position: number, value: SqlValue | undefined): number {
        const { pointer, functions } = this;

        if (value === null || value === undefined) {
            return functions.sqlite3_bind_null(pointer, position);
        }
        if (typeof value === 'string') {
            const { wasm, capi } = this.sqlite;
            const text = encoder.encode(value);
            // An empty text needs an address too, or it would be stored as null.
            const address = wasm.alloc(text.length || 1);
            wasm.heap8u().set(text, address);

            return functions.sqlite3_bind_text(pointer, position, address, text.length, capi.SQLITE_WASM_DEALLOC);
        }
        if (typeof value !== 'number') {
            throw new TypeError(`Databases can't store a value of the type ${typeof value}.`);
        }

        return Number.isSafeInteger(value)
            ? functions.sqlite3_bind_int64(pointer, position, BigInt(value))
            : functions.sqlite3_bind_double(pointer, position, value);
    }

    private read(column: number): SqlValue {
        const { pointer, functions } = this;
        const { capi, wasm } = this.sqlite;

        switch (functions.sqlite3_column_type(pointer, column)) {
            case capi.SQLITE_NULL:
                return null;
            case capi.SQLITE_INTEGER:
            case capi.SQLITE_FLOAT:
                return functions.sqlite3_column_double(pointer, column);
            default: {
                const start = functions.sqlite3_column_blob(pointer, column);
                const length = functions.sqlite3_column_bytes(pointer, column);

                return decoder.decode(wasm.heap8u().subarray(start, start + length));
            }
        }
    }
}
