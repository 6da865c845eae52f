import type { SiteSchema } from '@core/services/sites/schemas';

export const ENTRIES_TABLE_NAME = 'addon_mod_glossary_entry_glossaryid';

/** In which part of which list an entry was read last: where the site can't be asked, it is found there. */
export const SITE_SCHEMA: SiteSchema = {
    name: 'AddonModGlossaryProvider',
    version: 1,
    tables: [
        {
            name: ENTRIES_TABLE_NAME,
            columns: [
                { name: 'entryid', type: 'INTEGER', primaryKey: true },
                { name: 'glossaryid', type: 'INTEGER' },
                { name: 'pagefrom', type: 'INTEGER' },
            ],
        },
    ],
};

export type GlossaryEntryIndexRow = {
    entryid: number;
    glossaryid: number;

    /** How many entries stand before that part of the list by letters. */
    pagefrom: number;
};

/** Phones have it under this name. */
export const OFFLINE_ENTRIES_TABLE_NAME = 'addon_mod_glossary_entrues';

/** Entries that wait to be sent. */
export const OFFLINE_SITE_SCHEMA: SiteSchema = {
    name: 'AddonModGlossaryOfflineProvider',
    version: 1,
    tables: [
        {
            name: OFFLINE_ENTRIES_TABLE_NAME,
            columns: [
                { name: 'glossaryid', type: 'INTEGER' },
                { name: 'courseid', type: 'INTEGER' },
                { name: 'concept', type: 'TEXT' },
                { name: 'definition', type: 'TEXT' },
                { name: 'definitionformat', type: 'TEXT' },
                { name: 'userid', type: 'INTEGER' },
                { name: 'timecreated', type: 'INTEGER' },
                { name: 'options', type: 'TEXT' },
                { name: 'attachments', type: 'TEXT' },
            ],
            primaryKeys: ['glossaryid', 'concept', 'timecreated'],
        },
    ],
};

export type GlossaryOfflineRow = {
    glossaryid: number;
    courseid: number;
    concept: string;

    /** Markup. */
    definition: string;
    definitionformat: string;
    userid: number;

    /** In milliseconds. It names the entry. */
    timecreated: number;

    /** `GlossaryEntryOptions` in JSON. */
    options: string;

    /** `OfflineFilesSummary` in JSON. */
    attachments: string | null;
};
