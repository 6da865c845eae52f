import type { AppSchema } from '@core/services/app';

export const SHARED_FILES_TABLE_NAME = 'shared_files';

/** A file that other apps have shared and that was dealt with. It is deleted when it is met again. */
export interface SharedFileRow {
    id: string;
}

export const APP_SCHEMA: AppSchema = {
    name: 'CoreSharedFilesProvider',
    version: 1,
    tables: [{ name: SHARED_FILES_TABLE_NAME, columns: [{ name: 'id', type: 'TEXT', primaryKey: true }] }],
};
