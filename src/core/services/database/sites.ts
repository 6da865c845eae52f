import type { TableSchema } from '@core/classes/sqlitedb';
import type { AppSchema } from '@core/services/app';
import type { SiteSchema } from '@core/services/sites/schemas';
import { WS_CACHE_TABLE } from './ws-cache';

export const SITES_TABLE_NAME = 'sites';

/** The id of the current site, in the app's configuration table. */
export const CORE_SITE_CURRENT_SITE_ID_CONFIG = 'current_site_id';

/** An account, without its secrets: those are in the secure store. */
export type SiteListRow = {
    id: string;
    siteUrl: string;
    /** JSON of its `SiteInfo`. */
    info?: string | null;
    /** JSON of its `SiteConfig`. */
    config?: string | null;
    /** 1 when the user must sign in again. */
    loggedOut: number;
    /** The identity provider that the user signed in with. */
    oauthId?: string | number | null;
};

export const APP_SCHEMA: AppSchema = {
    name: 'CoreSitesProvider',
    version: 1,
    tables: [
        {
            name: SITES_TABLE_NAME,
            columns: [
                { name: 'id', type: 'TEXT', primaryKey: true },
                { name: 'siteUrl', type: 'TEXT', notNull: true },
                { name: 'info', type: 'TEXT' },
                { name: 'config', type: 'TEXT' },
                { name: 'loggedOut', type: 'INTEGER' },
                { name: 'oauthId' },
            ],
        },
    ],
};

export const CONFIG_TABLE = 'site_config';
export const LAST_VIEWED_TABLE = 'last_viewed';

/** An answer of the site, kept for the next time or for a time without a connection. */
export type WsCacheRow = {
    /** The database's own number: it grows with each row that is written. */
    rowid?: number;
    id: string;
    /** When the row was written, in milliseconds; 0 once it is invalidated. The lifetime is added by the reader. */
    expirationTime: number;
    key?: string | null;
    component?: string | null;
    componentId?: number | null;
    /** How often all answers had been invalidated when it was written. */
    generation?: number | null;
    /** JSON of the answer. */
    data: string;
};

/** A setting of the app's screens for one account. */
export type SiteConfigRow = {
    name: string;
    value: string | number;
};

/** What the user viewed last of an item, such as the chapter of a book. */
export type LastViewedRow = {
    component: string;
    id: number;
    value: string;
    data?: string | null;
    /** Milliseconds. */
    timeaccess: number;
};

/** The tables that the site object keeps in the database of its account. */
export const SITE_SCHEMA: SiteSchema = {
    name: 'CoreSitesProvider',
    version: 2,
    canBeCleared: [WS_CACHE_TABLE],
    tables: [
        {
            name: WS_CACHE_TABLE,
            // The answers come last: looking through the other columns doesn't read them.
            columns: [
                { name: 'id', type: 'TEXT', primaryKey: true },
                { name: 'expirationTime', type: 'INTEGER' },
                { name: 'key', type: 'TEXT' },
                { name: 'component', type: 'TEXT' },
                { name: 'componentId', type: 'INTEGER' },
                { name: 'generation', type: 'INTEGER' },
                { name: 'data', type: 'TEXT' },
            ],
        },
        {
            name: CONFIG_TABLE,
            columns: [{ name: 'name', type: 'TEXT', primaryKey: true }, { name: 'value' }],
        },
        {
            name: LAST_VIEWED_TABLE,
            columns: [
                { name: 'component', type: 'TEXT' },
                { name: 'id', type: 'INTEGER' },
                { name: 'value', type: 'TEXT', notNull: true },
                { name: 'data', type: 'TEXT' },
                { name: 'timeaccess', type: 'INTEGER', notNull: true },
            ],
            primaryKeys: ['component', 'id'],
        },
    ],
};

export const SCHEMA_VERSIONS_TABLE_NAME = 'schema_versions';

export type SchemaVersionRow = {
    /** Name of a site schema. */
    name: string;
    /** The version that this account's database has. */
    version: number;
};

export const SCHEMA_VERSIONS_TABLE_SCHEMA: TableSchema = {
    name: SCHEMA_VERSIONS_TABLE_NAME,
    columns: [
        { name: 'name', type: 'TEXT', primaryKey: true },
        { name: 'version', type: 'INTEGER' },
    ],
};
