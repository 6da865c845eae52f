import type { SiteSchema } from '@core/services/sites/schemas';

export const ACTIVITY_LOG_TABLE = 'course_activity_log';

/** Reports of what the user looked at without a connection. */
export const SITE_SCHEMA: SiteSchema = {
    name: 'CoreCourseLogHelperProvider',
    version: 1,
    tables: [
        {
            name: ACTIVITY_LOG_TABLE,
            columns: [
                { name: 'component', type: 'TEXT' },
                { name: 'componentid', type: 'INTEGER' },
                { name: 'ws', type: 'TEXT' },
                { name: 'data', type: 'TEXT' },
                { name: 'time', type: 'INTEGER' },
            ],
            primaryKeys: ['component', 'componentid', 'ws', 'time'],
        },
    ],
};

export type ActivityLogRecord = {
    component: string;

    /** The activity's own id. */
    componentid: number;

    /** The site's function that takes the report. */
    ws: string;

    /** The function's parameters as sorted JSON, so that equal ones are equal texts. */
    data: string;

    /** Seconds. */
    time: number;
};
