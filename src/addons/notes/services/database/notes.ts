import type { SiteSchema } from '@core/services/sites/schemas';
import type { NotePublishState } from '../types';

export const NOTES_TABLE = 'addon_notes_offline_notes';
export const NOTES_DELETED_TABLE = 'addon_notes_deleted_offline_notes';

/** Notes that wait to be sent, and those that wait to be deleted. */
export const NOTES_OFFLINE_SITE_SCHEMA: SiteSchema = {
    name: 'AddonNotesOfflineProvider',
    version: 3,
    tables: [
        {
            name: NOTES_TABLE,
            columns: [
                { name: 'userid', type: 'INTEGER' },
                { name: 'courseid', type: 'INTEGER' },
                { name: 'publishstate', type: 'TEXT' },
                { name: 'content', type: 'TEXT' },
                { name: 'format', type: 'INTEGER' },
                { name: 'created', type: 'INTEGER' },
                { name: 'lastmodified', type: 'INTEGER' },
            ],
            primaryKeys: ['userid', 'content', 'created'],
        },
        {
            name: NOTES_DELETED_TABLE,
            columns: [
                { name: 'noteid', type: 'INTEGER', primaryKey: true },
                { name: 'deleted', type: 'INTEGER' },
                { name: 'courseid', type: 'INTEGER' },
                { name: 'seen', type: 'TEXT' },
            ],
        },
    ],
};

export type OfflineNoteRow = {
    /** Whom it is about. */
    userid: number;
    courseid: number;
    publishstate: NotePublishState;

    /** As the user has typed it. */
    content: string;
    format: number;

    /** Seconds. */
    created: number;
    lastmodified: number;
};

export type DeletedNoteRow = {
    noteid: number;

    /** Seconds. */
    deleted: number;
    courseid: number;

    /** A key of the text that the user has deleted: see `getContentKey`. */
    seen: string | null;
};
