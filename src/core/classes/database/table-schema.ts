/** Declares a table. Names and expressions go into the statement as they are: never build them from outside data. */
export interface TableSchema {
    name: string;
    columns: ColumnSchema[];
    /** A primary key of several columns. */
    primaryKeys?: string[];
    /** Each list of columns holds no combination twice. */
    uniqueKeys?: string[][];
    foreignKeys?: ForeignKeySchema[];
    /** Expression that every row must meet. */
    tableCheck?: string;
}

export interface ColumnSchema {
    name: string;
    type?: 'INTEGER' | 'REAL' | 'TEXT' | 'BLOB';
    primaryKey?: boolean;
    autoIncrement?: boolean;
    notNull?: boolean;
    unique?: boolean;
    check?: string;
    /** As it stands in the statement: a text brings its own quotes. */
    default?: string | number | null;
}

export interface ForeignKeySchema {
    columns: string[];
    table: string;
    foreignColumns?: string[];
    /** Such as "ON DELETE CASCADE". */
    actions?: string;
}

export function buildCreateTableSql({
    name,
    columns,
    primaryKeys,
    uniqueKeys = [],
    foreignKeys = [],
    tableCheck,
}: TableSchema): string {
    const definitions = columns.map(buildColumnSql);

    if (primaryKeys?.length) {
        definitions.push(`PRIMARY KEY (${primaryKeys.join(', ')})`);
    }
    for (const key of uniqueKeys.filter(key => key.length)) {
        definitions.push(`UNIQUE (${key.join(', ')})`);
    }
    if (tableCheck) {
        definitions.push(`CHECK (${tableCheck})`);
    }
    for (const key of foreignKeys.filter(key => key.columns.length)) {
        const foreignColumns = key.foreignColumns?.length ? `(${key.foreignColumns.join(', ')})` : '';
        const actions = key.actions ? ` ${key.actions}` : '';
        definitions.push(`FOREIGN KEY (${key.columns.join(', ')}) REFERENCES ${key.table} ${foreignColumns}${actions}`);
    }

    return `CREATE TABLE IF NOT EXISTS ${name} (${definitions.join(', ')})`;
}

/** Adds the columns that a table lacks, except those that SQLite can't add: keys, and what needs a value for each row. */
export function buildAddColumnsSql({ name, columns, primaryKeys }: TableSchema, existing: string[]): string[] {
    return columns
        .filter(column => !existing.includes(column.name) && !primaryKeys?.includes(column.name))
        .filter(
            column => !column.primaryKey && !column.unique && (!column.notNull || (column.default ?? null) !== null),
        )
        .map(column => `ALTER TABLE ${name} ADD COLUMN ${buildColumnSql(column)}`);
}

function buildColumnSql(column: ColumnSchema): string {
    return [
        column.name,
        column.type,
        column.primaryKey && 'PRIMARY KEY',
        column.primaryKey && column.autoIncrement && 'AUTOINCREMENT',
        column.notNull && 'NOT NULL',
        column.unique && 'UNIQUE',
        column.check && `CHECK (${column.check})`,
        column.default !== undefined && `DEFAULT ${column.default}`,
    ]
        .filter(Boolean)
        .join(' ');
}
