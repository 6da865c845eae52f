/*
 * Describes the table that holds past searches, one row for each pair of search area and text. The
 * upsert in `insertOrUpdateSearchText` names that pair as its conflict, so it depends on the
 * primary key here.
 */
import type { SiteSchema } from '@core/services/sites/schemas';

/** The missing letter stands in the databases of all accounts. */
export const SEARCH_HISTORY_TABLE_NAME = 'seach_history';

export const SITE_SCHEMA: SiteSchema = {
    name: 'CoreSearchHistoryProvider',
    version: 1,
    tables: [
        {
            name: SEARCH_HISTORY_TABLE_NAME,
            columns: [
                { name: 'searcharea', type: 'TEXT', notNull: true },
                { name: 'lastused', type: 'INTEGER', notNull: true },
                { name: 'times', type: 'INTEGER', notNull: true },
                { name: 'searchedtext', type: 'TEXT', notNull: true },
            ],
            primaryKeys: ['searcharea', 'searchedtext'],
        },
    ],
};

export type SearchHistoryRow = {
    searcharea: string;
    /** Milliseconds since 1970. */
    lastused: number;
    /**
     * Begins at 1 and grows by one when the same text is searched for again.
     */
    times: number;
    searchedtext: string;
};
