import type { SiteSchema } from '@core/services/sites/schemas';

export const SYNC_TABLE_NAME = 'sync';

/** What is known of an item's last synchronisation. */
export interface SyncRecordRow {
    /** The sync service that the item belongs to. */
    component: string;
    id: string;

    /** Milliseconds since 1970. */
    time?: number | null;

    /** JSON list of texts. */
    warnings?: string | null;
}

export const SITE_SCHEMA: SiteSchema = {
    name: 'CoreSyncProvider',
    version: 1,
    tables: [
        {
            name: SYNC_TABLE_NAME,
            columns: [
                { name: 'component', type: 'TEXT', notNull: true },
                { name: 'id', type: 'TEXT', notNull: true },
                { name: 'time', type: 'INTEGER' },
                { name: 'warnings', type: 'TEXT' },
            ],
            primaryKeys: ['component', 'id'],
        },
    ],
};
