import type { CoreDatabaseTable } from '@core/classes/database/database-table';
import { CoreDatabaseTableProxy } from '@core/classes/database/database-table-proxy';
import type { SQLiteDB } from '@core/classes/sqlitedb';
import type { SiteTableOptions } from './types';

type TablesByName = Map<string, Promise<CoreDatabaseTable<object>>>;

/** The table objects of all accounts: one for each table, shared by all who use it, so that its rows are cached once. */
export class SiteTables {
    private readonly tables = new Map<string, TablesByName>();

    constructor(private readonly getDatabase: (siteId: string) => Promise<SQLiteDB>) {}

    /** When the table can't be opened, all who wait for it fail, and the next one tries again. */
    get<Row extends object>(
        siteId: string,
        tableName: string,
        options: SiteTableOptions,
    ): Promise<CoreDatabaseTable<Row>> {
        const siteTables: TablesByName = this.tables.get(siteId) ?? new Map();
        this.tables.set(siteId, siteTables);

        let table = siteTables.get(tableName);

        if (!table) {
            table = this.open(siteId, tableName, options);
            siteTables.set(tableName, table);
            table.catch(() => siteTables.delete(tableName));
        }

        return table as Promise<CoreDatabaseTable<Row>>;
    }

    /** Forgets the tables at once, so that an account that is added again gets tables of its own. */
    async destroy(siteId: string): Promise<void> {
        const siteTables = [...(this.tables.get(siteId)?.values() ?? [])];
        this.tables.delete(siteId);

        await Promise.allSettled(siteTables.map(async table => (await table).destroy()));
    }

    private async open(
        siteId: string,
        tableName: string,
        options: SiteTableOptions,
    ): Promise<CoreDatabaseTable<object>> {
        const table = new CoreDatabaseTableProxy<object>(
            options.config ?? {},
            options.database ?? (await this.getDatabase(siteId)),
            tableName,
            options.primaryKeyColumns,
        );

        if (options.onDestroy) {
            table.addListener({ onDestroy: options.onDestroy });
        }

        await table.initialize();

        return table;
    }
}
