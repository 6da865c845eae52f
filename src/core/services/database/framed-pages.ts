import type { SiteSchema } from '@core/services/sites/schemas';

export const PAGE_VALUES_TABLE_NAME = 'framed_page_values';

/** A text in the `localStorage` of a package, or one of its cookies. */
export interface PageValueRow {
    /** Path of its folder inside of the account's. */
    folder: string;
    area: 'local' | 'cookie';
    name: string;
    value: string;
}

export const SITE_SCHEMA: SiteSchema = {
    name: 'CoreFramedPagesProvider',
    version: 1,
    tables: [
        {
            name: PAGE_VALUES_TABLE_NAME,
            columns: [
                { name: 'folder', type: 'TEXT', notNull: true },
                { name: 'area', type: 'TEXT', notNull: true },
                { name: 'name', type: 'TEXT', notNull: true },
                { name: 'value', type: 'TEXT' },
            ],
            primaryKeys: ['folder', 'area', 'name'],
        },
    ],
};
