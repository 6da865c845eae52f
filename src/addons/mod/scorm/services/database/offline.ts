import type { SiteSchema } from '@core/services/sites/schemas';

/** Attempts that are on the device: while a package is open, and until the site has all that it saved. */
export const ATTEMPTS_TABLE_NAME = 'addon_mod_scorm_attempt_store';

/** What packages have saved in them. */
export const TRACKS_TABLE_NAME = 'addon_mod_scorm_track_store';

/** The attempts of which the site lacks something. */
export const UNSENT_TABLE_NAME = 'addon_mod_scorm_unsent';

const KEY_COLUMNS = [
    { name: 'scormid', type: 'INTEGER' as const },
    { name: 'userid', type: 'INTEGER' as const },
    { name: 'attempt', type: 'INTEGER' as const },
];

export const SITE_SCHEMA: SiteSchema = {
    name: 'AddonModScormOfflineProvider',
    version: 1,
    tables: [
        {
            name: ATTEMPTS_TABLE_NAME,
            columns: [
                ...KEY_COLUMNS,
                { name: 'courseid', type: 'INTEGER' },
                { name: 'timecreated', type: 'INTEGER' },
                { name: 'timemodified', type: 'INTEGER' },
                { name: 'snapshot', type: 'TEXT' },
                { name: 'sent', type: 'TEXT' },
            ],
            primaryKeys: ['scormid', 'userid', 'attempt'],
        },
        {
            name: TRACKS_TABLE_NAME,
            columns: [
                ...KEY_COLUMNS,
                { name: 'scoid', type: 'INTEGER' },
                { name: 'element', type: 'TEXT' },
                { name: 'value', type: 'TEXT' },
                { name: 'timemodified', type: 'INTEGER' },
                { name: 'synced', type: 'INTEGER' },
            ],
            primaryKeys: ['userid', 'scormid', 'attempt', 'scoid', 'element'],
        },
        {
            name: UNSENT_TABLE_NAME,
            columns: [...KEY_COLUMNS, { name: 'courseid', type: 'INTEGER' }, { name: 'changed', type: 'INTEGER' }],
            primaryKeys: ['scormid', 'userid', 'attempt'],
        },
    ],
};

export interface ScormAttemptKey {
    scormid: number;
    userid: number;

    /** Its number, also on the site. */
    attempt: number;
}

export interface ScormAttemptRow extends ScormAttemptKey {
    courseid: number;

    /** Seconds. No two attempts at a package have the same, so it finds one whose number has changed. */
    timecreated: number;
    timemodified: number;

    /** What the site had of the attempt when it was heard of last, in JSON. Nothing for one that was begun here. */
    snapshot: string | null;

    /** What was sent since without an answer: the site may have it. A list of `SentTrack` in JSON. */
    sent: string | null;
}

export interface ScormTrackRow extends ScormAttemptKey {
    scoid: number;
    element: string;

    /** JSON. */
    value: string | null;

    /** Seconds. */
    timemodified: number;

    /** 1 when the site has it. */
    synced: number;
}

export interface UnsentScormRow extends ScormAttemptKey {
    courseid: number;

    /** Milliseconds; another number with each change. */
    changed: number;
}

export interface SentTrack {
    scoid: number;
    element: string;
    value: string;
}
