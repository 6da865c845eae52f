import type { AppSchema } from '@core/services/app';

export const SITES_TABLE_NAME = 'notification_sites';
export const COMPONENTS_TABLE_NAME = 'notification_components';
export const TRIGGERED_TABLE_NAME = 'notifications_triggered';

/** The short number that stands for a site or a component in the ids of notifications. */
export interface CodeRow {
    id: string;
    code: number;
}

export interface TriggeredRow {
    id: number;

    /** The time for which the notification was scheduled, in milliseconds since 1970. */
    at: number;
}

export const APP_SCHEMA: AppSchema = {
    name: 'CoreLocalNotificationsProvider',
    version: 1,
    tables: [
        ...[SITES_TABLE_NAME, COMPONENTS_TABLE_NAME].map(name => ({
            name,
            columns: [
                { name: 'id', type: 'TEXT' as const, primaryKey: true },
                { name: 'code', type: 'INTEGER' as const, notNull: true },
            ],
        })),
        {
            name: TRIGGERED_TABLE_NAME,
            columns: [
                { name: 'id', type: 'INTEGER', primaryKey: true },
                { name: 'at', type: 'INTEGER', notNull: true },
            ],
        },
    ],
};
