import type { SiteSchema } from '@core/services/sites/schemas';

export const REMINDERS_TABLE = 'core_reminders';

export const REMINDERS_SITE_SCHEMA: SiteSchema = {
    name: 'CoreRemindersProvider',
    version: 1,
    tables: [
        {
            name: REMINDERS_TABLE,
            columns: [
                { name: 'id', type: 'INTEGER', primaryKey: true },
                { name: 'component', type: 'TEXT', notNull: true },
                { name: 'instanceId', type: 'INTEGER', notNull: true },
                { name: 'type', type: 'TEXT', notNull: true },
                { name: 'time', type: 'INTEGER', notNull: true },
                { name: 'timebefore', type: 'INTEGER', notNull: true },
                { name: 'title', type: 'TEXT', notNull: true },
                { name: 'url', type: 'TEXT' },
            ],
        },
    ],
    install: async db => (await import('./old-reminders')).convertOldReminders(db),
};

/** A wish to be notified some time before something begins or ends. */
export type ReminderRow = {
    id: number;

    /** Who owns it. A tap on the notification goes to the handler that the owner has registered by this name. */
    component: string;

    /** What it is about: a calendar event, or the course module of an activity. */
    instanceId: number;

    /** Which of its dates. */
    type: string;

    /** The date itself, in seconds. */
    time: number;

    /** Seconds, or a marker of `CoreRemindersService`. */
    timebefore: number;
    title: string;
    url: string;
};
