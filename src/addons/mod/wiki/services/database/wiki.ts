import type { SiteSchema } from '@core/services/sites/schemas';

export const NEW_PAGES_TABLE_NAME = 'addon_mod_wiki_new_pages_store';

/** New pages that wait to be sent. */
export const OFFLINE_SITE_SCHEMA: SiteSchema = {
    name: 'AddonModWikiOfflineProvider',
    version: 1,
    tables: [
        {
            name: NEW_PAGES_TABLE_NAME,
            columns: [
                { name: 'wikiid', type: 'INTEGER' },
                { name: 'subwikiid', type: 'INTEGER' },
                { name: 'userid', type: 'INTEGER' },
                { name: 'groupid', type: 'INTEGER' },
                { name: 'title', type: 'TEXT' },
                { name: 'cachedcontent', type: 'TEXT' },
                { name: 'contentformat', type: 'TEXT' },
                { name: 'courseid', type: 'INTEGER' },
                { name: 'timecreated', type: 'INTEGER' },
                { name: 'timemodified', type: 'INTEGER' },
                { name: 'caneditpage', type: 'INTEGER' },
            ],
            primaryKeys: ['wikiid', 'subwikiid', 'userid', 'groupid', 'title'],
        },
    ],
};

export type WikiNewPageRow = {
    wikiid: number;

    /** 0 where the site hasn't made the subwiki yet. */
    subwikiid: number;

    /** Whose subwiki it is, or 0. */
    userid: number;
    groupid: number;
    title: string;

    /** Markup. */
    cachedcontent: string;
    contentformat: string;
    courseid: number | null;

    /** In milliseconds. */
    timecreated: number;
    timemodified: number;
    caneditpage: number;
};
