import type { SqlValue } from '@core/native/database';
import type { SQLiteDB } from '../sqlitedb';

interface Column {
    name: string;
    /** As the table declares it. */
    type: string;
    default: SqlValue;
    /** Position in the primary key, from 1. */
    pk: number;
}

const NUMBER = /^\s*[+-]?(\d+\.?\d*|\.\d+)(e[+-]?\d+)?\s*$/i;

/**
 * Knows in what form a table stores values. The database makes "5" of a 5 in a column of texts, and fills in what a record
 * lacks: what is kept in memory must read the same.
 */
export class TableColumns {
    /** The column that the database numbers by itself. */
    readonly numberColumn?: string;

    private readonly defaults: Record<string, SqlValue>;
    private readonly conversions: Map<string, (value: SqlValue) => SqlValue>;

    private constructor(columns: Column[]) {
        const keys = columns.filter(({ pk }) => pk);

        this.numberColumn = keys.length === 1 && /^INTEGER$/i.test(keys[0].type) ? keys[0].name : undefined;
        this.defaults = Object.fromEntries(columns.map(column => [column.name, readDefault(column.default)]));
        this.conversions = new Map(columns.map(({ name, type }) => [name, getConversion(type)]));
    }

    static async load(database: SQLiteDB, tableName: string): Promise<TableColumns> {
        const columns = await database.getRecordsSql<Column>(
            'SELECT name, type, pk, dflt_value AS "default" FROM pragma_table_info(?)',
            [tableName],
        );

        return new TableColumns(columns);
    }

    /** The whole record, as the database has it after the insertion. */
    getInserted(record: object): Record<string, SqlValue> {
        return { ...this.defaults, ...this.getStored(record) };
    }

    getStored(record: object): Record<string, SqlValue> {
        const stored: Record<string, SqlValue> = {};

        for (const [name, value] of Object.entries(record)) {
            const convert = this.conversions.get(name);
            stored[name] = convert ? convert(value ?? null) : value;
        }

        return stored;
    }
}

/** What a column of this type does to values. */
function getConversion(type: string): (value: SqlValue) => SqlValue {
    if (/CHAR|CLOB|TEXT/i.test(type) && !/INT/i.test(type)) {
        return value => (typeof value === 'number' ? String(value) : value);
    }
    if (!type || /BLOB/i.test(type)) {
        return value => value;
    }

    return value => (typeof value === 'string' && NUMBER.test(value) ? Number(value) : value);
}

/** A default comes as it was declared: a text in quotes. */
function readDefault(declared: SqlValue): SqlValue {
    const text = /^'(.*)'$/s.exec(String(declared))?.[1];

    if (text !== undefined) {
        return text.replaceAll("''", "'");
    }

    return NUMBER.test(String(declared)) ? Number(declared) : null;
}
