import type { AppSchema } from '@core/services/app';

export const USER_TOURS_TABLE_NAME = 'user_tours';

/** A tour that the user has seen. */
export interface UserTourRow {
    id: string;
    /** Milliseconds since 1970. */
    acknowledgedTime: number;
}

export const APP_SCHEMA: AppSchema = {
    name: 'CoreUserTours',
    version: 1,
    tables: [
        {
            name: USER_TOURS_TABLE_NAME,
            columns: [
                { name: 'id', type: 'TEXT', primaryKey: true },
                { name: 'acknowledgedTime', type: 'INTEGER' },
            ],
        },
    ],
};
