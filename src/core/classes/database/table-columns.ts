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
    /** The column that the database fills with the row's number when a record has none. */
    private readonly numberColumn?: string;

    private constructor(private readonly columns: Map<string, Column>) {
        const primaryKey = [...columns.values()].filter(({ pk }) => pk);

        if (primaryKey.length === 1 && primaryKey[0].type.toUpperCase() === 'INTEGER') {
            this.numberColumn = primaryKey[0].name;
        }
    }

    static async load(database: SQLiteDB, tableName: string): Promise<TableColumns> {
        const columns = await database.getRecordsSql<Column>(
            'SELECT name, type, pk, dflt_value AS "default" FROM pragma_table_info(?)',
            [tableName],
        );

        return new TableColumns(
            new Map(columns.map(column => [column.name, { ...column, default: readDefault(column.default) }])),
        );
    }

    /** The whole record as the database has it after the insertion. */
    getInserted(record: object, rowId: number): Record<string, SqlValue> {
        const defaults = [...this.columns.values()].map(column => [column.name, column.default]);
        const inserted = this.getStored({ ...Object.fromEntries(defaults), ...record });

        if (this.numberColumn) {
            inserted[this.numberColumn] = rowId;
        }

        return inserted;
    }

    getStored(record: object): Record<string, SqlValue> {
        return Object.fromEntries(
            Object.entries(record).map(([name, value]) => [
                name,
                toStored(value ?? null, this.columns.get(name)?.type),
            ]),
        );
    }
}

function toStored(value: SqlValue, type = ''): SqlValue {
    const isText = !/INT/i.test(type) && /CHAR|CLOB|TEXT/i.test(type);

    if (typeof value === 'number') {
        return isText ? String(value) : value;
    }

    const isUntyped = !type || /BLOB/i.test(type);

    return typeof value === 'string' && !isText && !isUntyped && NUMBER.test(value) ? Number(value) : value;
}

/** A default comes as it was declared: a text in quotes. */
function readDefault(declared: SqlValue): SqlValue {
    const text = /^'(.*)'$/s.exec(String(declared))?.[1];

    if (text !== undefined) {
        return text.replaceAll("''", "'");
    }

    return NUMBER.test(String(declared)) ? Number(declared) : null;
}
