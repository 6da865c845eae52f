import type { SQLiteDB } from '../sqlitedb';
import type { TableSchema } from './table-schema';

/** Tables that belong together, and the ways to their newest version. */
interface VersionedTables {
    tables?: TableSchema[];
    install?(database: SQLiteDB, siteId: string): Promise<void> | void;
    migrate?(database: SQLiteDB, oldVersion: number, siteId: string): Promise<void> | void;
}

let updates = 0;

/** Whether stored data is being brought up to date. Whoever ends the app meanwhile has to wait for all of it again. */
export function isUpdatingTables(): boolean {
    return updates > 0;
}

/** @param oldVersion 0 when there is none. */
export async function updateTables(
    database: SQLiteDB,
    schema: VersionedTables,
    oldVersion: number,
    siteId = '',
): Promise<void> {
    updates++;

    try {
        if (schema.tables) {
            await database.createTablesFromSchema(schema.tables);
        }
        if (oldVersion > 0) {
            await schema.migrate?.(database, oldVersion, siteId);
        } else {
            await schema.install?.(database, siteId);
        }
    } finally {
        updates--;
    }
}
