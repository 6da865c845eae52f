import type { CoreDatabaseTable, TableCachingConfig } from '@core/classes/database/database-table';
import { Sites } from '@core/services/sites/contract';
import { type AsyncInstance, asyncInstance } from '@core/utils/async-instance';
import type { CoreSite } from './site';

export type SiteTable<Row extends object> = AsyncInstance<CoreDatabaseTable<Row>>;

/** One of the site's own tables, opened when it is needed first. Calls reject for a site without a database. */
export function createSiteTable<Row extends object>(
    site: CoreSite,
    name: string,
    cachingStrategy: TableCachingConfig['cachingStrategy'],
    primaryKeyColumns?: string[],
): SiteTable<Row> {
    const table: SiteTable<Row> = asyncInstance(async () =>
        Sites.getSiteTable<Row>(name, {
            siteId: site.getId(),
            // Throws without a database. Otherwise the service would fall back to the current site's database.
            database: site.getDb(),
            config: { cachingStrategy },
            primaryKeyColumns,
            onDestroy: () => table.resetInstance(),
        }),
    );

    return table;
}
