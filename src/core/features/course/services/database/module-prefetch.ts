import type { SiteSchema } from '@core/services/sites/schemas';

export const CHECK_UPDATES_TIMES_TABLE = 'check_updates_times';

/** When the site was last asked which modules of a course have changed. */
export const PREFETCH_SITE_SCHEMA: SiteSchema = {
    name: 'CoreCourseModulePrefetchDelegate',
    version: 1,
    tables: [
        {
            name: CHECK_UPDATES_TIMES_TABLE,
            columns: [
                { name: 'courseId', type: 'INTEGER', primaryKey: true },
                { name: 'time', type: 'INTEGER', notNull: true },
            ],
        },
    ],
};

export type CheckUpdatesTimeRow = {
    courseId: number;

    /** Seconds. */
    time: number;
};
