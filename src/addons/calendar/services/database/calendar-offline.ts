import type { SiteSchema } from '@core/services/sites/schemas';
import type { AddonCalendarEventType } from '../types';

export const EVENTS_TABLE = 'addon_calendar_offline_events';
export const DELETED_EVENTS_TABLE = 'addon_calendar_deleted_events';

/** Events that wait to be sent, new or changed, and those that wait to be deleted. */
export const CALENDAR_OFFLINE_SITE_SCHEMA: SiteSchema = {
    name: 'AddonCalendarOfflineProvider',
    version: 4,
    tables: [
        {
            name: EVENTS_TABLE,
            columns: [
                { name: 'id', type: 'INTEGER', primaryKey: true },
                { name: 'name', type: 'TEXT', notNull: true },
                { name: 'timestart', type: 'INTEGER', notNull: true },
                { name: 'eventtype', type: 'TEXT', notNull: true },
                { name: 'categoryid', type: 'INTEGER' },
                { name: 'courseid', type: 'INTEGER' },
                { name: 'groupcourseid', type: 'INTEGER' },
                { name: 'groupid', type: 'INTEGER' },
                { name: 'description', type: 'TEXT' },
                { name: 'location', type: 'TEXT' },
                { name: 'duration', type: 'INTEGER' },
                { name: 'timedurationuntil', type: 'INTEGER' },
                { name: 'timedurationminutes', type: 'INTEGER' },
                { name: 'repeat', type: 'INTEGER' },
                { name: 'repeats', type: 'INTEGER' },
                { name: 'repeatid', type: 'INTEGER' },
                { name: 'repeateditall', type: 'INTEGER' },
                { name: 'timecreated', type: 'INTEGER', notNull: true },
                { name: 'userid', type: 'INTEGER' },
                { name: 'isfiltered', type: 'INTEGER' },
                { name: 'knowntime', type: 'INTEGER' },
            ],
        },
        {
            name: DELETED_EVENTS_TABLE,
            columns: [
                { name: 'id', type: 'INTEGER', primaryKey: true },
                { name: 'name', type: 'TEXT' },
                { name: 'repeat', type: 'INTEGER' },
                { name: 'timemodified', type: 'INTEGER', notNull: true },
                { name: 'knowntime', type: 'INTEGER' },
            ],
        },
    ],
};

export type OfflineCalendarEventRow = {
    /** Below 0 for events that the site has never seen. */
    id: number;
    name: string;

    /** Seconds. */
    timestart: number;
    eventtype: AddonCalendarEventType;
    categoryid: number | null;
    courseid: number | null;

    /** The course of a group. */
    groupcourseid: number | null;
    groupid: number | null;
    description: string;
    location: string;

    /** One of `CALENDAR_DURATIONS`. */
    duration: number;

    /** Seconds. */
    timedurationuntil: number | null;
    timedurationminutes: number | null;
    repeat: number;

    /** How many events the series has. */
    repeats: number | null;
    repeatid: number | null;

    /** The whole series changes. */
    repeateditall: number;

    /** Milliseconds: when it was saved last. */
    timecreated: number;
    userid: number;

    /** Of a change: whether its form had texts in the user's language only, because the site couldn't be asked for the others. */
    isfiltered: number | null;

    /**
     * Of a change: when the site's event had been changed last, in seconds, as its form began with it. Negative if its author has
     * since seen all languages of it.
     */
    knowntime: number | null;
};

export type DeletedCalendarEventRow = {
    id: number;
    name: string;

    /** The whole series goes. */
    repeat: number;

    /** Milliseconds. */
    timemodified: number;

    /** When the site's event had been changed last, in seconds, as the user has seen it. */
    knowntime: number | null;
};
