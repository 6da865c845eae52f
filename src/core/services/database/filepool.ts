import type { TableQueryConditions } from '@core/classes/database/database-table';
import type { SiteSchema } from '@core/services/sites/schemas';
import type { SQLiteDB } from '@core/classes/sqlitedb';
import { withoutCredentials } from '@core/services/utils/url/file-scripts';
import type { AppSchema } from '@core/services/app';

export const QUEUE_TABLE_NAME = 'file_pool_queue';
export const FILES_TABLE_NAME = 'file_pool_files';
export const LINKS_TABLE_NAME = 'file_pool_links';
export const PACKAGES_TABLE_NAME = 'file_pool_packages';

export const QUEUE_PRIMARY_KEYS = ['siteId', 'fileId'] as const;
export const FILES_PRIMARY_KEYS = ['fileId'] as const;
export const LINKS_PRIMARY_KEYS = ['fileId', 'component', 'componentId'] as const;

/** Files that wait for their download, of all accounts. */
export const APP_SCHEMA: AppSchema = {
    name: 'CoreFilepoolProvider',
    version: 3,
    migrate: database => removeCredentials(database, QUEUE_TABLE_NAME),
    tables: [
        {
            name: QUEUE_TABLE_NAME,
            columns: [
                { name: 'siteId', type: 'TEXT' },
                { name: 'fileId', type: 'TEXT' },
                { name: 'added', type: 'INTEGER' },
                { name: 'priority', type: 'INTEGER' },
                { name: 'url', type: 'TEXT' },
                { name: 'revision', type: 'INTEGER' },
                { name: 'timemodified', type: 'INTEGER' },
                { name: 'isexternalfile', type: 'INTEGER' },
                { name: 'repositorytype', type: 'TEXT' },
                { name: 'path', type: 'TEXT' },
                { name: 'links', type: 'TEXT' },
                { name: 'ismedia', type: 'INTEGER' },
                { name: 'isunasked', type: 'INTEGER' },
            ],
            primaryKeys: [...QUEUE_PRIMARY_KEYS],
        },
    ],
};

/** What an account has downloaded, who uses it, and how far its packages are. */
export const SITE_SCHEMA: SiteSchema = {
    name: 'CoreFilepoolProvider',
    version: 2,
    migrate: database => removeCredentials(database, FILES_TABLE_NAME),
    tables: [
        {
            name: FILES_TABLE_NAME,
            columns: [
                { name: 'fileId', type: 'TEXT', primaryKey: true },
                { name: 'url', type: 'TEXT', notNull: true },
                { name: 'revision', type: 'INTEGER' },
                { name: 'timemodified', type: 'INTEGER' },
                { name: 'stale', type: 'INTEGER' },
                { name: 'isexternalfile', type: 'INTEGER' },
                { name: 'path', type: 'TEXT' },
                { name: 'extension', type: 'TEXT' },
            ],
        },
        {
            name: LINKS_TABLE_NAME,
            columns: [
                { name: 'fileId', type: 'TEXT' },
                { name: 'component', type: 'TEXT' },
                { name: 'componentId', type: 'TEXT' },
            ],
            primaryKeys: [...LINKS_PRIMARY_KEYS],
        },
        {
            name: PACKAGES_TABLE_NAME,
            columns: [
                { name: 'id', type: 'TEXT', primaryKey: true },
                { name: 'component', type: 'TEXT' },
                { name: 'componentId', type: 'TEXT' },
                { name: 'status', type: 'TEXT' },
                { name: 'previous', type: 'TEXT' },
                { name: 'updated', type: 'INTEGER' },
                { name: 'downloadTime', type: 'INTEGER' },
                { name: 'previousDownloadTime', type: 'INTEGER' },
                { name: 'extra', type: 'TEXT' },
            ],
        },
    ],
};

/** A component that uses a file, such as an activity's with its module id. */
export interface FileComponentLink {
    component: string;
    componentId?: string | number;
}

export type FilepoolQueueRow = {
    siteId: string;
    fileId: string;
    /** Milliseconds. */
    added: number;
    /** 0 to 999; higher is downloaded first. */
    priority: number;
    url: string;
    revision: number;
    timemodified: number;
    isexternalfile: number;
    repositorytype: string | null;
    /** Target path of a file that does not go to the pool's own folder. */
    path: string | null;
    /** JSON list of the components that asked for the file. */
    links: string;
    /** 1 when only elements that show pictures, films or sounds have asked for the file. */
    ismedia?: number | null;
    /** 1 when the app itself has asked for the file, and nobody else. */
    isunasked?: number | null;
};

export type FilepoolQueueEntry = FilepoolQueueRow & { linksUnserialized: FileComponentLink[] };

export type FilepoolFileRow = {
    fileId: string;
    url: string;
    revision?: number | null;
    timemodified?: number | null;
    /** 1 when the copy must be downloaded again. */
    stale: number;
    isexternalfile: number;
    path: string;
    extension: string;
};

export type FilepoolLinkRow = {
    fileId: string;
    component: string;
    componentId: string | number;
};

export type PackageStatusRow = {
    id: string;
    component: string;
    componentId: string | number;
    status: string;
    previous?: string | null;
    /** Milliseconds. */
    updated: number;
    /** Start of the latest download, in seconds. */
    downloadTime?: number | null;
    previousDownloadTime?: number | null;
    /** What the package's downloader keeps with the status. */
    extra?: string | null;
};

/** Files whose version the site doesn't tell, so only a new download shows whether they changed. */
export const FILE_IS_UNKNOWN: Required<Pick<TableQueryConditions<FilepoolFileRow>, 'sql' | 'js'>> = {
    sql: 'isexternalfile = 1 OR ((revision IS NULL OR revision = 0) AND (timemodified IS NULL OR timemodified = 0))',
    js: ({ isexternalfile, revision, timemodified }) => isexternalfile === 1 || (!revision && !timemodified),
};

/** Addresses held the user's token or access key once. */
async function removeCredentials(database: SQLiteDB, table: string): Promise<void> {
    const rows = await database.getAllRecords<{ fileId: string; url: string }>(table);

    await database.executeBatch(
        rows
            .filter(({ url }) => withoutCredentials(url) !== url)
            .map(({ fileId, url }) => [
                `UPDATE ${table} SET url = ? WHERE fileId = ?`,
                [withoutCredentials(url), fileId],
            ]),
    );
}
