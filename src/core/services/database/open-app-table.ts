import type { CoreDatabaseTable } from '@core/classes/database/database-table';
import { CoreDatabaseCachingStrategy, CoreDatabaseTableProxy } from '@core/classes/database/database-table-proxy';
import { type AppSchema, CoreApp } from '@core/services/app';
import { CoreLogger } from '@core/singletons/logger';

/**
 * Opens a table that belongs to no account, and makes or updates its schema first when that is needed.
 *
 * Nearly every start finds the table as it should be. So its records are read while the schema's version is looked up.
 */
export async function openAppTable<Row extends object>(
    schema: AppSchema,
    tableName: string,
    primaryKeyColumns?: string[],
): Promise<CoreDatabaseTable<Row>> {
    const open = async (): Promise<CoreDatabaseTable<Row>> => {
        const table = new CoreDatabaseTableProxy<Row>(
            { cachingStrategy: CoreDatabaseCachingStrategy.Eager },
            CoreApp.getDB(),
            tableName,
            primaryKeyColumns,
        );
        await table.initialize();

        return table;
    };

    const found = open().catch(() => undefined);

    if ((await CoreApp.getInstalledSchemaVersion(schema)) < schema.version) {
        await (await found)?.destroy();

        try {
            await CoreApp.createTablesFromSchema(schema);
        } catch (error) {
            // An older version of the table may do. If it doesn't, opening it fails.
            CoreLogger.getInstance('openAppTable').error(`The schema "${schema.name}" can't be applied`, error);
        }

        return open();
    }

    return (await found) ?? open();
}
