import type { TableSchema } from '@core/classes/sqlitedb';

/** The database that belongs to no account. */
export const DBNAME = 'RiraroDazuzu';

export const SCHEMA_VERSIONS_TABLE_NAME = 'schema_versions';

/** The installed version of an `AppSchema`. */
export interface SchemaVersionRow {
    name: string;
    version: number;
}

export const SCHEMA_VERSIONS_TABLE_SCHEMA: TableSchema = {
    name: SCHEMA_VERSIONS_TABLE_NAME,
    columns: [
        { name: 'name', type: 'TEXT', primaryKey: true },
        { name: 'version', type: 'INTEGER' },
    ],
};
