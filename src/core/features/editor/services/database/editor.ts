import type { SiteSchema } from '@core/services/sites/schemas';

export const DRAFT_TABLE = 'editor_draft';

export const SITE_SCHEMA: SiteSchema = {
    name: 'CoreEditorProvider',
    version: 1,
    tables: [
        {
            name: DRAFT_TABLE,
            columns: [
                { name: 'contextlevel', type: 'TEXT' },
                { name: 'contextinstanceid', type: 'INTEGER' },
                { name: 'elementid', type: 'TEXT' },
                { name: 'extraparams', type: 'TEXT' },
                { name: 'drafttext', type: 'TEXT', notNull: true },
                { name: 'pageinstance', type: 'TEXT', notNull: true },
                { name: 'timecreated', type: 'INTEGER', notNull: true },
                { name: 'timemodified', type: 'INTEGER', notNull: true },
                { name: 'originalcontent', type: 'TEXT' },
            ],
            primaryKeys: ['contextlevel', 'contextinstanceid', 'elementid', 'extraparams'],
        },
    ],
};

/** Which field a draft belongs to. */
export type EditorDraftKey = {
    contextlevel: string;
    contextinstanceid: number;
    elementid: string;

    /** JSON with sorted keys. */
    extraparams: string;
};

export type EditorDraftRow = EditorDraftKey & {
    drafttext: string;

    /** The editor that may change the draft: the one that opened the field last. */
    pageinstance: string;

    /** Times are in milliseconds. */
    timecreated: number;
    timemodified: number;

    /** The field's text at the time when the draft began. */
    originalcontent: string | null;
};
