import type { SiteSchema } from '@core/services/sites/schemas';

export const REFUSED_WORK_TABLE = 'refused_work';

/** The page with all refused work of an account, as a site path. The start names it and leaves the service for later. */
export const REFUSED_WORK_PAGE = 'refused-work';

/** Work that the site has refused. The row itself stays in its own table, where its form finds it. */
export interface RefusedWork {
    /** The table that the row waited in. */
    source: string;

    /** The whole row in JSON. Once it was changed there, this record means nothing any more. */
    row: string;

    /** The service that sends it, and the item that it belongs to there. */
    component: string;
    syncid: string;

    /** What it makes together with other rows of the item. Most are alone. */
    whole: string | null;

    /** What it belongs to, as the user knows it, in plain text. */
    name: string;

    /** The action, in plain text: `label` of `OutboxItem`. Null when the row just saves the user's text. */
    label: string | null;

    /** The site's word, as HTML. */
    reason: string;

    /** What the user has written, as HTML, to be read and copied. */
    text: string;

    /** Path of the page with its form. Nothing when that is gone. */
    page: string | null;

    /** Where its files are, below the folder of what waits. */
    folder: string | null;

    /** When it was refused, in milliseconds of the site. */
    time: number;

    /** Whether the app held the row back because of newer work on the site, rather than the site refusing it. */
    isoutdated?: number | null;

    /** Whether the user has heard of it. */
    istold: number;
}

export const REFUSED_WORK_SITE_SCHEMA: SiteSchema = {
    name: 'CoreRefusedWork',
    version: 3,
    tables: [
        {
            name: REFUSED_WORK_TABLE,
            columns: [
                { name: 'source', type: 'TEXT', notNull: true },
                { name: 'row', type: 'TEXT', notNull: true },
                { name: 'component', type: 'TEXT' },
                { name: 'syncid', type: 'TEXT' },
                { name: 'whole', type: 'TEXT' },
                { name: 'name', type: 'TEXT' },
                { name: 'label', type: 'TEXT' },
                { name: 'reason', type: 'TEXT' },
                { name: 'text', type: 'TEXT' },
                { name: 'page', type: 'TEXT' },
                { name: 'folder', type: 'TEXT' },
                { name: 'time', type: 'INTEGER' },
                { name: 'isoutdated', type: 'INTEGER' },
                { name: 'istold', type: 'INTEGER' },
            ],
            primaryKeys: ['source', 'row'],
        },
    ],
};
