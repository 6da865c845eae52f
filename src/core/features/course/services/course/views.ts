import { CoreDatabaseCachingStrategy } from '@core/classes/database/database-table-proxy';
import type { CoreDatabaseTable } from '@core/classes/database/database-table';
import { SQLiteDB } from '@core/classes/sqlitedb';
import { CoreSites } from '@core/services/sites';
import { CoreEvents } from '@core/singletons/events';
import { asyncInstance, type AsyncInstance } from '@core/utils/async-instance';
import { lazyMap } from '@core/utils/lazy-map';
import { COURSE_VIEWED_MODULES_TABLE, VIEWED_MODULES_PRIMARY_KEYS, type ViewedModuleRow } from '../database/course';

/** What the user opened last in each course. */
export class ViewedModules {
    private readonly tables: Record<string, AsyncInstance<CoreDatabaseTable<ViewedModuleRow>>> = lazyMap(siteId =>
        asyncInstance<CoreDatabaseTable<ViewedModuleRow>>(() =>
            CoreSites.getSiteTable<ViewedModuleRow>(COURSE_VIEWED_MODULES_TABLE, {
                siteId,
                config: { cachingStrategy: CoreDatabaseCachingStrategy.None },
                primaryKeyColumns: [...VIEWED_MODULES_PRIMARY_KEYS],
                onDestroy: () => delete this.tables[siteId],
            }),
        ),
    );

    async store(
        courseId: number,
        cmId: number,
        options: { timeaccess?: number; sectionId?: number; siteId?: string } = {},
    ): Promise<void> {
        const site = await CoreSites.getSite(options.siteId);
        const { sectionId, timeaccess = site.clock.now() } = options;
        const row = { courseId, cmId, sectionId, timeaccess };

        await this.tables[site.getId()].insert(row);
        CoreEvents.trigger(CoreEvents.COURSE_MODULE_VIEWED, row, site.getId());
    }

    /** The latest first. */
    async getOfCourse(courseId: number, siteId?: string): Promise<ViewedModuleRow[]> {
        const site = await CoreSites.getSite(siteId);

        return this.tables[site.getId()].getMany({ courseId }, { sorting: { timeaccess: 'desc' } });
    }

    async getCertain(ids: number[], siteId?: string): Promise<Record<number, ViewedModuleRow>> {
        if (!ids.length) {
            return {};
        }

        const site = await CoreSites.getSite(siteId);
        const { sql, params } = SQLiteDB.getInOrEqual(ids);
        const idSet = new Set(ids);
        const rows = await this.tables[site.getId()].getManyWhere({
            sql: `cmId ${sql}`,
            sqlParams: params,
            js: ({ cmId }) => idSet.has(cmId),
        });

        return Object.fromEntries(rows.map(row => [row.cmId, row]));
    }
}
