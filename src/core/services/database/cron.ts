/*
 * Declares the table that remembers when each job last ran, for the app as a whole. The id is the
 * primary key, so a job has one row at most.
 */
import type { AppSchema } from '@core/services/app';

export const CRON_TABLE_NAME = 'cron';

/** When a job ran last. */
export interface CronRow {
    id: string;

    /** Milliseconds since 1970. */
    value: number;
}

export const APP_SCHEMA: AppSchema = {
    name: 'CoreCronDelegate',
    version: 1,
    tables: [
        {
            name: CRON_TABLE_NAME,
            columns: [
                { name: 'id', type: 'TEXT', primaryKey: true },
                { name: 'value', type: 'INTEGER' },
            ],
        },
    ],
};
