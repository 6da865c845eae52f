/*
 * Defines the device's table of calendar events and the shape of its rows. Two lists of column
 * names are spread into the schema, each list giving its names one column type, while the row type
 * states which of those columns may be null.
 */
import type { SiteSchema } from '@core/services/sites/schemas';

export const EVENTS_TABLE = 'addon_calendar_events';

/**
 * The primary key is the one column outside these lists. A new column needs its name here or in
 * the texts, and a field in CalendarEventRow: these are plain strings, so the compiler doesn't
 * notice when the two differ.
 */
const INTEGERS = [
    'timestart',
    'timeduration',
    'categoryid',
    'courseid',
    'groupid',
    'userid',
    'instance',
    'timemodified',
    'repeatid',
    'eventcount',
    'canedit',
    'candelete',
];
const TEXTS = ['name', 'description', 'eventtype', 'modulename', 'location', 'url', 'viewurl', 'category', 'course'];

/** The events that were seen last, for times without a connection. */
export const CALENDAR_SITE_SCHEMA: SiteSchema = {
    name: 'AddonCalendarProvider',
    version: 1,
    canBeCleared: [EVENTS_TABLE],
    tables: [
        {
            name: EVENTS_TABLE,
            columns: [
                { name: 'id', type: 'INTEGER', primaryKey: true },
                ...TEXTS.map(name => ({ name, type: 'TEXT' as const })),
                ...INTEGERS.map(name => ({ name, type: 'INTEGER' as const })),
            ],
        },
    ],
};

export type CalendarEventRow = {
    id: number;
    name: string;
    description: string;
    eventtype: string;
    timestart: number;
    timeduration: number;
    categoryid: number | null;
    courseid: number | null;
    groupid: number | null;
    userid: number | null;
    instance: number | null;
    modulename: string | null;
    timemodified: number | null;
    repeatid: number | null;
    eventcount: number | null;
    location: string | null;
    url: string | null;
    viewurl: string | null;
    /**
     * A number, not the boolean of CalendarEventData, so values are converted between the two.
     */
    canedit: number;
    candelete: number;

    /** JSON. */
    category: string | null;
    course: string | null;
};
