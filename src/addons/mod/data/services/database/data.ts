import type { SiteSchema } from '@core/services/sites/schemas';

export const DATA_ENTRY_TABLE = 'addon_mod_data_entry_1';

/** What people have done with entries, and the site doesn't know yet. */
export const ADDON_MOD_DATA_OFFLINE_SITE_SCHEMA: SiteSchema = {
    name: 'AddonModDataOfflineProvider',
    version: 4,
    tables: [
        {
            name: DATA_ENTRY_TABLE,
            columns: [
                { name: 'dataid', type: 'INTEGER' },
                { name: 'courseid', type: 'INTEGER' },
                { name: 'groupid', type: 'INTEGER' },
                { name: 'action', type: 'TEXT' },
                { name: 'entryid', type: 'INTEGER' },
                { name: 'fields', type: 'TEXT' },
                { name: 'timemodified', type: 'INTEGER' },
                { name: 'knowntime', type: 'INTEGER' },
                { name: 'isfiltered', type: 'INTEGER' },
                { name: 'knownentry', type: 'TEXT' },
            ],
            primaryKeys: ['dataid', 'entryid', 'action'],
        },
    ],
};

export type DatabaseOfflineActionName = 'add' | 'approve' | 'delete' | 'disapprove' | 'edit';

export type DatabaseOfflineRow = {
    dataid: number;
    courseid: number;

    /** Of a new entry. 0 leaves the choice to the site. */
    groupid: number;
    action: DatabaseOfflineActionName;

    /** Of an entry that the site doesn't have: when it was written first, in milliseconds, below 0. */
    entryid: number;

    /** A list of `DatabaseEntryFieldValue` in JSON. */
    fields: string;

    /** In milliseconds. */
    timemodified: number;

    /**
     * Of a change, an approval or a deletion: when the site's entry had been changed last, in seconds, as the user knew it. Below 0
     * if the user has agreed to replace the texts of that version in all languages.
     */
    knowntime: number | null;

    /**
     * Of a change: whether its form had texts in the user's language only, because the site couldn't be asked for the others.
     * Otherwise a language that isn't there was deleted on purpose. Older rows don't know.
     */
    isfiltered: number | null;

    /** The same entry as HTML, because the device doesn't know the `timemodified` of a change that it has just sent. */
    knownentry: string | null;
};
