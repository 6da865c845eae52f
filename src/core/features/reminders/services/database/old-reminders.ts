import type { SQLiteDB } from '@core/classes/sqlitedb';
import { getPlainName } from '@core/services/utils/text/plain-name';
import { CoreRemindersService } from '../reminders';
import { type ReminderRow, REMINDERS_TABLE } from './reminders';

/** The calendar's names in each account's database, where earlier versions of the app kept its reminders. */
const CALENDAR_COMPONENT = 'AddonCalendarEvents';
const EVENTS_TABLE = 'addon_calendar_events';

interface OldReminder {
    eventid: number;
    time: number | null;
}

interface StoredEvent {
    name: string;
    eventtype: string;
    timestart: number;
    url: string | null;
}

/** Returns nothing for reminders that would ring after the start. */
type GetTimeBefore = (time: number, start: number) => number | undefined;

const { DEFAULT_REMINDER_TIMEBEFORE } = CoreRemindersService;

const OLD_TABLES: [name: string, getTimeBefore: GetTimeBefore][] = [
    [
        // The time is that of the notification.
        'addon_calendar_reminders',
        (time, start) => {
            if (time <= 0) {
                return DEFAULT_REMINDER_TIMEBEFORE;
            }

            return time > start ? undefined : start - (time - (time % 60));
        },
    ],
    ['addon_calendar_reminders_2', time => time || DEFAULT_REMINDER_TIMEBEFORE],
];

/** Takes over the reminders of events that earlier versions of the app have left, and drops their tables. */
export async function convertOldReminders(db: SQLiteDB): Promise<void> {
    const converted = new Set<string>();

    for (const [table, getTimeBefore] of OLD_TABLES) {
        const isThere = await db.tableExists(table).then(
            () => true,
            () => false,
        );
        if (!isThere) {
            continue;
        }

        const reminders: Omit<ReminderRow, 'id'>[] = [];
        for (const { eventid, time } of await db.getAllRecords<OldReminder>(table)) {
            const [event] = await db.getRecords<StoredEvent>(EVENTS_TABLE, { id: eventid });
            const timebefore = event && getTimeBefore(time ?? 0, event.timestart);
            const key = `${eventid} ${timebefore}`;

            if (timebefore === undefined || converted.has(key)) {
                continue;
            }
            converted.add(key);
            reminders.push({
                component: CALENDAR_COMPONENT,
                instanceId: eventid,
                type: event.eventtype,
                time: event.timestart,
                timebefore,
                title: await getPlainName(event.name),
                url: event.url ?? '',
            });
        }

        await db.replaceTable(table, REMINDERS_TABLE, reminders);
    }
}
