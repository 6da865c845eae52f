import { CoreDatabaseCachingStrategy, CoreDatabaseTableProxy } from '@core/classes/database/database-table-proxy';
import { CoreApp } from '@core/services/app';
import {
    APP_SCHEMA,
    FILES_PRIMARY_KEYS,
    FILES_TABLE_NAME,
    type FilepoolFileRow,
    type FilepoolLinkRow,
    type FilepoolQueueRow,
    LINKS_PRIMARY_KEYS,
    LINKS_TABLE_NAME,
    PACKAGES_TABLE_NAME,
    type PackageStatusRow,
    QUEUE_PRIMARY_KEYS,
    QUEUE_TABLE_NAME,
} from '@core/services/database/filepool';
import { CoreSites } from '@core/services/sites';
import { asyncInstance, type AsyncInstance } from '@core/utils/async-instance';
import { lazyMap } from '@core/utils/lazy-map';
import { CoreQueueRunner } from '@core/utils/queue-runner';
import type { CoreDatabaseTable, TableCachingConfig } from '@core/classes/database/database-table';

const CONFIG = { cachingStrategy: CoreDatabaseCachingStrategy.Lazy };

type SiteTables<Row extends object> = Record<string, AsyncInstance<CoreDatabaseTable<Row>>>;

/** The pool's tables: one queue for the app, and the stored files, their links and the packages of each account. */
export class FilepoolTables {
    readonly queueTable = asyncInstance<CoreDatabaseTable<FilepoolQueueRow>>();
    readonly filesTables: SiteTables<FilepoolFileRow> = siteTables(FILES_TABLE_NAME, [...FILES_PRIMARY_KEYS]);
    readonly linksTables: SiteTables<FilepoolLinkRow> = siteTables(LINKS_TABLE_NAME, [...LINKS_PRIMARY_KEYS]);

    /** In memory as a whole: a course asks for the packages of all its activities at once. */
    readonly packagesTables: SiteTables<PackageStatusRow> = siteTables(
        PACKAGES_TABLE_NAME,
        undefined,
        CoreDatabaseCachingStrategy.Eager,
    );

    private readonly fileChanges = lazyMap(() => new CoreQueueRunner());

    /** Runs what reads a file's records and then changes them in turn, so that nothing acts on an old state. */
    changeFile<T>(siteId: string, fileId: string, change: () => Promise<T>): Promise<T> {
        return this.fileChanges[`${siteId}/${fileId}`].run('change', change, { allowRepeated: true });
    }

    async initializeDatabase(): Promise<void> {
        await CoreApp.createTablesFromSchema(APP_SCHEMA).catch(() => undefined);

        const table = new CoreDatabaseTableProxy<FilepoolQueueRow>(CONFIG, CoreApp.getDB(), QUEUE_TABLE_NAME, [
            ...QUEUE_PRIMARY_KEYS,
        ]);
        await table.initialize();
        this.queueTable.setInstance(table);
    }
}

function siteTables<Row extends object>(
    tableName: string,
    primaryKeyColumns?: string[],
    cachingStrategy: TableCachingConfig['cachingStrategy'] = CoreDatabaseCachingStrategy.Lazy,
): SiteTables<Row> {
    const tables: SiteTables<Row> = lazyMap(siteId =>
        asyncInstance<CoreDatabaseTable<Row>>(() =>
            CoreSites.getSiteTable<Row>(tableName, {
                siteId,
                config: { cachingStrategy },
                primaryKeyColumns,
                // A deleted account that is added again gets tables of its own.
                onDestroy: () => delete tables[siteId],
            }),
        ),
    );

    return tables;
}
