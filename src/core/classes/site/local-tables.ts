/*
 * Keeps two tables for a site, one of named settings and one of what was last viewed per component
 * and id. The constructor creates both with the eager caching strategy, and close() resets both. A
 * failed read of a setting throws unless the caller gives a default, while failed reads of last
 * viewed rows give undefined. Writes pass their errors on.
 */
import { CoreDatabaseCachingStrategy } from '@core/classes/database/database-table-proxy';
import { SQLiteDB } from '@core/classes/sqlitedb';
import { CONFIG_TABLE, LAST_VIEWED_TABLE, type LastViewedRow, type SiteConfigRow } from '@core/services/database/sites';
import { ignoreErrors } from '@core/utils/promises';
import type { CoreSite } from './site';
import { createSiteTable, type SiteTable } from './site-table';

/** What the app's screens remember for one account. */
export class SiteLocalTables {
    private readonly config: SiteTable<SiteConfigRow>;
    private readonly lastViewed: SiteTable<LastViewedRow>;

    constructor(site: CoreSite) {
        const { Eager } = CoreDatabaseCachingStrategy;
        this.config = createSiteTable(site, CONFIG_TABLE, Eager, ['name']);
        this.lastViewed = createSiteTable(site, LAST_VIEWED_TABLE, Eager, ['component', 'id']);
    }

    close(): void {
        this.config.resetInstance();
        this.lastViewed.resetInstance();
    }

    async getConfig<T extends string | number>(name: string, defaultValue?: T): Promise<T> {
        try {
            return (await this.config.getOneByPrimaryKey({ name })).value as T;
        } catch (error) {
            // The default replaces any failed read, not just a missing row. 0 and '' count as
            // defaults, null doesn't.
            if (defaultValue !== undefined && defaultValue !== null) {
                return defaultValue;
            }

            throw error;
        }
    }

    async setConfig(name: string, value: string | number): Promise<void> {
        await this.config.insert({ name, value });
    }

    getLastViewed(component: string, id: number): Promise<LastViewedRow | undefined> {
        return ignoreErrors(this.lastViewed.getOneByPrimaryKey({ component, id }));
    }

    getComponentLastViewed(component: string, ids: number[] = []): Promise<LastViewedRow[] | undefined> {
        // No ids means no filter: all rows of the component are returned.
        if (!ids.length) {
            return ignoreErrors(this.lastViewed.getMany({ component }));
        }

        const { sql, params } = SQLiteDB.getInOrEqual(ids);

        // The placeholders of the ids come first, so ids 3 and 5 give the parameters 3, 5,
        // component.
        return ignoreErrors(
            this.lastViewed.getManyWhere({
                sql: `id ${sql} AND component = ?`,
                sqlParams: [...params, component],
                // Must match the same rows as the SQL condition, so change both together.
                js: row => row.component === component && ids.includes(row.id),
            }),
        );
    }

    async storeLastViewed(
        component: string,
        id: number,
        value: string | number,
        options: { data?: string; timeaccess?: number } = {},
    ): Promise<void> {
        // A value of 5 is stored as '5'. A given time of 0 is kept.
        await this.lastViewed.insert({
            component,
            id,
            value: String(value),
            data: options.data,
            timeaccess: options.timeaccess ?? Date.now(),
        });
    }
}
