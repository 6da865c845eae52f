import type { SiteSchema } from '@core/services/sites/schemas';

export const MANUAL_COMPLETION_TABLE = 'course_manual_completion';

/** What the user ticked off without a connection. */
export const OFFLINE_SITE_SCHEMA: SiteSchema = {
    name: 'CoreCourseOfflineProvider',
    version: 1,
    tables: [
        {
            name: MANUAL_COMPLETION_TABLE,
            columns: [
                { name: 'cmid', type: 'INTEGER', primaryKey: true },
                { name: 'completed', type: 'INTEGER' },
                { name: 'courseid', type: 'INTEGER' },
                { name: 'coursename', type: 'TEXT' },
                { name: 'timecompleted', type: 'INTEGER' },
            ],
        },
    ],
};

export type OfflineManualCompletion = {
    cmid: number;

    /** 1 when the user ticked it, 0 when the tick was taken away. */
    completed: number;
    courseid: number;
    coursename?: string;

    /** Milliseconds. */
    timecompleted: number;
};
