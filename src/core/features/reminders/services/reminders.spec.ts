/*
 * Runs the reminders service for a signed-in test account whose site has the reminders table, with
 * scheduling and cancelling replaced by writes to one shared map. The tests add reminders through
 * `add` and compare that map, which therefore shows what the device would hold. The service is
 * initialized once, after the sign-in, so a single listener for changes of the default time serves
 * all tests.
 */
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { CoreLocalNotifications } from '@core/services/local-notifications';
import { useAccounts } from '../../../../testing/unit/account';
import { CoreRemindersUnits } from '../units';
import { type ReminderRow, REMINDERS_SITE_SCHEMA } from './database/reminders';
import { CoreReminders, CoreRemindersService } from './reminders';

const HOUR = 3600;
const { DEFAULT_REMINDER_TIMEBEFORE, DISABLED } = CoreRemindersService;

describe('CoreReminders', () => {
    const { signIn } = useAccounts([{ provide: CORE_SITE_SCHEMAS, useValue: [REMINDERS_SITE_SCHEMA], multi: true }]);
    /** Notifications by the ids of their reminders: how many minutes from now. */
    let scheduled: Map<number, number>;
    // In whole seconds, like the column `time`. Ten hours leave room to subtract: a reminder 2
    // hours before is due in 8 hours, which the map shows as 480.
    const start = Math.floor(Date.now() / 1000) + 10 * HOUR;

    const add = async (timebefore: number, values: Partial<ReminderRow> = {}): Promise<number> => {
        const reminder = {
            component: 'test',
            instanceId: 1,
            type: 'opens',
            time: start,
            timebefore,
            title: 'Exam',
            url: '',
            ...values,
        };
        // `addReminder` writes the new id into this very object, so the cast below holds only
        // after the wait.
        await CoreReminders.addReminder(reminder);

        return (reminder as ReminderRow).id;
    };

    beforeAll(async () => {
        vi.spyOn(CoreLocalNotifications.instance, 'schedule').mockImplementation(async ({ id, trigger }) => {
            // Rounding to minutes absorbs the moments that pass between working out `start` and
            // scheduling.
            scheduled.set(id!, Math.round((Number(trigger?.at) - Date.now()) / 60_000));
        });
        vi.spyOn(CoreLocalNotifications.instance, 'cancel').mockImplementation(async id => {
            scheduled.delete(id);
        });
        scheduled = new Map();
        await signIn();
        CoreReminders.initialize();
    });

    beforeEach(async () => {
        // The rows go before the default is set, so that the listener finds none of an earlier
        // test to schedule again. The map is cleared last, after both steps that can touch it.
        await CoreReminders.removeReminders({ component: 'test' });
        await CoreReminders.setDefaultNotificationTime(HOUR);
        scheduled.clear();
    });

    it.each([
        [undefined, 'Off'],
        [-1, 'Off'],
        [0, 'At the time'],
        [60, '1 minute before'],
        [5400, '90 minutes before'],
        [7200, '2 hours before'],
        [CoreRemindersUnits.DAY, '1 day before'],
        [2 * CoreRemindersUnits.WEEK, '2 weeks before'],
    ])('calls %s seconds "%s"', (seconds, expected) => {
        const { value, unit } = CoreRemindersService.convertSecondsToValueAndUnit(seconds);

        expect(CoreReminders.getUnitValueLabel(value, unit)).toBe(expected);
    });

    it('notifies what lies ahead, and takes back what is over', async () => {
        const id = await add(2 * HOUR);
        expect(scheduled).toEqual(new Map([[id, 8 * 60]]));

        await CoreReminders.updateReminders({ time: start + HOUR }, { instanceId: 1, component: 'test' });
        expect(scheduled).toEqual(new Map([[id, 9 * 60]]));

        // The date is now one hour ahead, so 2 hours before it is already over. The notification
        // goes but the row stays, or `removeReminder` below would reject.
        await CoreReminders.updateReminders({ time: start - 9 * HOUR }, { instanceId: 1, component: 'test' });
        expect(scheduled.size).toBe(0);

        await CoreReminders.removeReminder(id);
        expect(await CoreReminders.getReminders({ component: 'test' })).toEqual([]);
        await expect(CoreReminders.removeReminder(id)).rejects.toThrow();
    });

    it('moves the reminders without a time of their own when the default changes', async () => {
        const usual = await add(DEFAULT_REMINDER_TIMEBEFORE);
        const own = await add(2 * HOUR);
        expect(scheduled.get(usual)).toBe(9 * 60);

        await CoreReminders.setDefaultNotificationTime(3 * HOUR);
        // The listener works after `setDefaultNotificationTime` has returned, so the result has to
        // be polled for: 10 hours less 3 are 7.
        await vi.waitFor(() => expect(scheduled.get(usual)).toBe(7 * 60));
        expect(scheduled.get(own)).toBe(8 * 60);

        await CoreReminders.setDefaultNotificationTime(DISABLED);
        await vi.waitFor(() => expect([...scheduled.keys()]).toEqual([own]));
    });
});
