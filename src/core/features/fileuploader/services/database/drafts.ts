import type { SiteSchema } from '@core/services/sites/schemas';

export const DRAFTS_TABLE = 'core_file_uploader_drafts';

/** Draft areas of the site that hold files of the device, or some of a list. */
export const FILE_UPLOADER_SITE_SCHEMA: SiteSchema = {
    name: 'CoreFileUploaderProvider',
    version: 1,
    tables: [
        {
            name: DRAFTS_TABLE,
            columns: [
                { name: 'files', type: 'TEXT', primaryKey: true },
                { name: 'itemid', type: 'INTEGER' },
                { name: 'arrived', type: 'INTEGER' },
                { name: 'time', type: 'INTEGER' },
            ],
        },
    ],
};

export type DraftRow = {
    /** The list, as JSON. */
    files: string;
    itemid: number;

    /** How many are in the area, from the first on. */
    arrived: number;

    /** Of the last one, in milliseconds. */
    time: number;
};
