/*
 * Checks that reminders from two older tables end up in the present one without doubles, and that
 * the old tables are dropped. An events table with a single event is prepared in the account's
 * database before the tests sign in. The first test relies on signing in to do the conversion, and
 * the others call it directly.
 */
import type { SQLiteDB } from '@core/classes/sqlitedb';
import { CoreDB } from '@core/services/db';
import { CoreSites } from '@core/services/sites';
import { useAccounts } from '../../../../../testing/unit/account';
import { CoreReminders, CoreRemindersService } from '../reminders';
import { convertOldReminders } from './old-reminders';
import { REMINDERS_SITE_SCHEMA, REMINDERS_TABLE } from './reminders';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';

const { DEFAULT_REMINDER_TIMEBEFORE: DEFAULT } = CoreRemindersService;
/**
 * A whole number of minutes, so that rounding down to the minute gives plain numbers.
 */
const START = 60_000;

describe('Reminders of earlier versions', () => {
    const { server, signIn } = useAccounts([
        { provide: CORE_SITE_SCHEMAS, useValue: [REMINDERS_SITE_SCHEMA], multi: true },
    ]);
    let db: SQLiteDB;

    beforeAll(async () => {
        db = CoreDB.getDB(`Site-${CoreSites.createSiteID(server.url, 'ana')}`);
        await db.execute(
            'CREATE TABLE addon_calendar_events (id INTEGER, name TEXT, eventtype TEXT, timestart INTEGER, url TEXT)',
        );
        await db.insertRecord('addon_calendar_events', {
            ...{ id: 1, name: 'Exam &amp; tea', eventtype: 'user', timestart: START, url: null },
        });
    });

    it('are there when the account is opened', async () => {
        await db.execute('CREATE TABLE addon_calendar_reminders_2 (eventid INTEGER, time INTEGER)');
        await db.insertRecord('addon_calendar_reminders_2', { eventid: 1, time: 600 });
        await signIn();

        expect(await CoreReminders.getAllReminders()).toMatchObject([{ instanceId: 1, timebefore: 600 }]);
    });

    // In the first table null, 0 and -1 give the default. 59400 and 59459 both round down to 59400
    // and so to 600, kept once, while 60001 lies after the start and is dropped.
    it.each<[table: string, times: (number | null)[], kept: number[]]>([
        ['addon_calendar_reminders', [null, 0, -1, START - 600, START - 600 + 59, START + 1], [DEFAULT, 600]],
        ['addon_calendar_reminders_2', [null, 0, 900, 900], [DEFAULT, 900]],
    ])('are taken over from %s, each once', async (table, times, kept) => {
        await db.deleteRecords(REMINDERS_TABLE);
        await db.execute(`CREATE TABLE ${table} (eventid INTEGER, time INTEGER)`);
        // Event 2 is not in the events table, so its reminders must not be taken over.
        await db.insertRecords(
            table,
            [1, 2].flatMap(eventid => times.map(time => ({ eventid, time }))),
        );

        await convertOldReminders(db);

        const reminders = await db.getRecords<Record<string, unknown>>(REMINDERS_TABLE, undefined, 'timebefore');
        expect(reminders.map(({ timebefore }) => timebefore)).toEqual(kept);
        expect(reminders[0]).toMatchObject({ instanceId: 1, title: 'Exam & tea', time: START, type: 'user' });
        // The check rejects for a missing table, which shows that the old one is gone.
        await expect(db.tableExists(table)).rejects.toThrow();
    });
});
