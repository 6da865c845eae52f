import type { SiteSchema } from '@core/services/sites/schemas';

export const UPLOADS_TABLE = 'addon_private_files_uploads';

/** Files that the user has added, and that the site doesn't have yet. Each lies in a folder of its own. */
export const PRIVATE_FILES_SITE_SCHEMA: SiteSchema = {
    name: 'AddonPrivateFilesUploads',
    version: 1,
    tables: [
        {
            name: UPLOADS_TABLE,
            columns: [
                { name: 'timecreated', type: 'INTEGER', primaryKey: true },
                { name: 'userid', type: 'INTEGER' },
                { name: 'name', type: 'TEXT' },
                { name: 'replaces', type: 'INTEGER' },
                { name: 'problem', type: 'TEXT' },
            ],
        },
    ],
};

export type UploadRow = {
    /** Milliseconds. Names the folder. */
    timecreated: number;
    userid: number;

    /** The one under which the user has added the file. */
    name: string;

    /** 1 when it takes the place of the file of that name. */
    replaces: number;

    /** Why it isn't sent until the user says so. */
    problem: string | null;
};
