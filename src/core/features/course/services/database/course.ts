/*
 * Declares two tables of a site's database and the types of their rows, one table keyed by course
 * and the other by a course together with a module. The columns and the row types are written
 * separately, so a changed column has to be changed in both.
 */
import type { SiteSchema } from '@core/services/sites/schemas';

export const COURSE_STATUS_TABLE = 'course_status';
export const COURSE_VIEWED_MODULES_TABLE = 'course_viewed_modules';
/**
 * The same `cmId` can be stored once under each `courseId`. The schema below copies the tuple,
 * because `as const` makes it readonly.
 */
export const VIEWED_MODULES_PRIMARY_KEYS = ['courseId', 'cmId'] as const;

/** Which courses are on the device, and what the user has opened in them. */
export const SITE_SCHEMA: SiteSchema = {
    name: 'CoreCourseProvider',
    version: 1,
    tables: [
        {
            name: COURSE_STATUS_TABLE,
            columns: [
                { name: 'id', type: 'INTEGER', primaryKey: true },
                { name: 'status', type: 'TEXT', notNull: true },
                { name: 'previous', type: 'TEXT' },
                { name: 'updated', type: 'INTEGER' },
                { name: 'downloadTime', type: 'INTEGER' },
                { name: 'previousDownloadTime', type: 'INTEGER' },
            ],
        },
        {
            name: COURSE_VIEWED_MODULES_TABLE,
            columns: [
                { name: 'courseId', type: 'INTEGER' },
                { name: 'cmId', type: 'INTEGER' },
                { name: 'timeaccess', type: 'INTEGER', notNull: true },
                { name: 'sectionId', type: 'INTEGER' },
            ],
            primaryKeys: [...VIEWED_MODULES_PRIMARY_KEYS],
        },
    ],
};

export type CourseDownloadStatusRow = {
    id: number;
    status: string;

    /** Empty for a course stored for the first time. */
    previous: string;

    /** Milliseconds. */
    updated: number;

    /** Start of the latest download, in seconds. */
    downloadTime: number;
    previousDownloadTime: number;
};

export type ViewedModuleRow = {
    courseId: number;
    cmId: number;

    /** Milliseconds. */
    timeaccess: number;
    /**
     * Its column isn't `notNull`, unlike that of `timeaccess`, so a module can be stored without
     * its section.
     */
    sectionId?: number;
};
