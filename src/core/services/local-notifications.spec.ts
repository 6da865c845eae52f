/*
 * Checks how the notification service numbers, schedules, shows and cancels notifications for
 * several sites and components. The real service runs against the emulator's notifications, a fake
 * browser Notification class and a platform whose Android version the tests set themselves. A
 * fresh service starts before each test, while the databases are opened once, so what one service
 * stored is there for the next. Tests read results back from the list of scheduled notifications,
 * from the shown fakes or from the callbacks.
 */
import { CoreNativeLocalNotifications, LocalNotifications } from '@core/native/local-notifications';
import { CorePush } from '@core/native/push';
import { LocalNotificationsMock } from '@core/features/emulator/services/local-notifications';
import type { CoreSite } from '@core/classes/site/site';
import { CoreConstants } from '@core/constants';
import { CoreEvents } from '@core/singletons/events';
import { useApp } from '../../testing/unit/app';
import { openDatabases } from '../../testing/unit/databases';
import { FakeNotification } from '../../testing/unit/notification';
import { CoreConfig } from './config';
import { CoreLocalNotificationsProvider } from './local-notifications';
import { CorePlatformService } from './platform';

describe('local notifications', () => {
    // Zero stands for a device that isn't mobile. The functions read the field at each call, so a
    // test can change the version after the service has started.
    const platform = {
        android: 0,
        ready: async () => undefined,
        isMobile: () => !!platform.android,
        isAndroid: () => !!platform.android,
        getPlatformMajorVersion: () => platform.android,
    };
    // The calls add up over the tests, as nothing resets this mock. The last test relies on that
    // when it expects none so far.
    const push = { createChannel: vi.fn(async () => undefined) };
    useApp([
        { provide: CoreNativeLocalNotifications, useExisting: LocalNotificationsMock },
        { provide: CorePlatformService, useValue: platform },
        { provide: CorePush, useValue: push },
    ]);

    const HOUR = 3_600_000;
    let service: CoreLocalNotificationsProvider;

    // Calling this again imitates a restart of the app: the new provider has nothing in memory and
    // must find its numbers in the databases. The tables have to be set up before the service
    // initializes.
    const start = async (): Promise<CoreLocalNotificationsProvider> => {
        const provider = new CoreLocalNotificationsProvider();
        await provider.initializeDatabase();
        await provider.initialize();

        return provider;
    };
    const getScheduled = async () => LocalNotifications.getScheduled();

    beforeAll(async () => {
        vi.stubGlobal('Notification', FakeNotification);
        await openDatabases();
    });

    beforeEach(async () => {
        // This must come before the start, because a start on Android 8 creates a channel.
        platform.android = 0;
        service = await start();
    });

    // Cancelling removes what is still scheduled, and clearing empties the list of shown fakes, so
    // that counts by title begin at zero in the next test.
    afterEach(async () => {
        await LocalNotifications.cancel(await LocalNotifications.getScheduledIds());
        await LocalNotifications.clearAll();
    });

    afterAll(() => {
        vi.unstubAllGlobals();
    });

    it('get ids that are unique over all sites and components', async () => {
        const ids = await Promise.all([
            service.getUniqueNotificationId(7, 'calendar', 'site0'),
            service.getUniqueNotificationId(45, 'calendar', 'site1'),
            service.getUniqueNotificationId(45, 'course', 'site1'),
            service.getUniqueNotificationId(45, 'calendar', 'site1'),
        ]);
        // An id is site number * 100,000,000 + component number * 10,000,000 + the given id. Here
        // "site1" and "course" both have number 1, so 45 becomes 110,000,045. The numbers follow
        // the order of first use, which needs databases where no site or component has one yet.
        expect(ids).toEqual([7, 100_000_045, 110_000_045, 100_000_045]);

        const restarted = await start();
        await expect(restarted.getUniqueNotificationId(45, 'course', 'site1')).resolves.toBe(110_000_045);

        // The new name takes over number 1 with its ids. The old name is then unknown and gets the
        // next number, 2, hence 120,000,045.
        await restarted.updateComponentName('course', 'courses');
        await expect(restarted.getUniqueNotificationId(45, 'courses', 'site1')).resolves.toBe(110_000_045);
        await expect(restarted.getUniqueNotificationId(45, 'course', 'site1')).resolves.toBe(120_000_045);

        for (let site = 2; site <= 22; site++) {
            await restarted.getUniqueNotificationId(0, 'calendar', `site${site}`);
        }
        // Site number 22 gives 2,200,000,000, more than a signed 32-bit integer holds. The
        // remainder brings it back into range, as 52,516,353.
        await expect(restarted.getUniqueNotificationId(0, 'calendar', 'site22')).resolves.toBe(
            2_200_000_000 % 2147483647,
        );

        await expect(service.schedule({ id: 1 }, 'calendar', '')).rejects.toThrow('Site ID or component not supplied.');
    });

    it('are not shown a second time, unless their time has changed', async () => {
        // A time in the past makes the notification due at once.
        const time = Date.now() - 1000;
        const schedule = (at: number) =>
            service.schedule({ id: 1, title: 'Exam', trigger: { at: new Date(at) } }, 'calendar', 'site0');
        const getShown = () => FakeNotification.shown.filter(({ title }) => title === 'Exam').length;

        await schedule(time);
        expect(getShown()).toBe(1);
        // The service may record the triggering only after the notification is shown, so this has
        // to be waited for. Without the record, the second schedule below would show it again.
        await vi.waitFor(() => expect(service.isTriggered({ id: 1, trigger: { at: time } })).resolves.toBe(true));

        await LocalNotifications.clearAll();
        await schedule(time);
        expect(getShown()).toBe(0);

        // Same id but another time, so the earlier record no longer counts. Rescheduling must keep
        // it exactly once, since the match also compares the array's length.
        await schedule(time + HOUR);
        await service.rescheduleAll();
        await expect(getScheduled()).resolves.toMatchObject([{ id: 1, title: 'Exam' }]);
    });

    it('are never left over by a cancel that comes right after', async () => {
        const trigger = { at: Date.now() + HOUR };

        // No call waits for the one before, so the cancel arrives while id 1 may still be on its
        // way to being scheduled. It must nevertheless take effect after it, and leave id 2 alone.
        await Promise.all([
            service.schedule({ id: 1, trigger }, 'calendar', 'site0'),
            service.schedule({ id: 2, trigger }, 'calendar', 'site0'),
            service.cancel(1, 'calendar', 'site0'),
        ]);

        await expect(getScheduled()).resolves.toMatchObject([{ id: 2 }]);
    });

    it('go with their site', async () => {
        const trigger = { at: Date.now() + HOUR };
        await service.schedule({ id: 1, trigger }, 'calendar', 'site0');
        // The same id as above, yet both exist side by side because site and component are part of
        // the final id.
        await service.schedule({ id: 1, trigger }, 'course', 'site1');
        await service.schedule({ id: 2, trigger }, 'course', 'site0');

        await service.cancelSiteNotifications('site0');
        await expect(getScheduled()).resolves.toMatchObject([{ data: { siteId: 'site1' } }]);

        CoreEvents.trigger(CoreEvents.SITE_DELETED, {} as CoreSite, 'site1');
        // Triggering an event returns nothing to await, so the test polls until the listener has
        // cancelled.
        await vi.waitFor(() => expect(getScheduled()).resolves.toEqual([]));

        await expect(service.cancelSiteNotifications('')).rejects.toThrow('No site ID supplied.');
    });

    it('tell their component about clicks', async () => {
        const [first, second, other] = [vi.fn(), vi.fn(), vi.fn()];
        const handle = service.registerClick('calendar', first);
        service.registerClick('calendar', second);
        service.registerClick('course', other);

        const click = async (count: number): Promise<void> => {
            await service.schedule({ id: 5, title: 'Click', data: { eventId: 3 } }, 'calendar', 'site0');
            FakeNotification.shown.find(({ title }) => title === 'Click')?.dispatchEvent(new Event('click'));
            // The second callback stays registered throughout. Its count shows that the click has
            // been delivered, which makes it meaningful that the first one wasn't called after its
            // removal.
            await vi.waitFor(() => expect(second).toHaveBeenCalledTimes(count));
        };

        await click(1);
        handle.off();
        await click(2);

        expect(first.mock.calls).toEqual([[{ eventId: 3, component: 'calendar', siteId: 'site0' }]]);
        expect(other).not.toHaveBeenCalled();
    });

    // Whatever a light leaves out is filled from the default: a string sets the colour, an array
    // the colour and the time on, an object just its own fields. So ['00FF00', 500] keeps 1000 for
    // off. False stays false instead of becoming the default.
    it.each([
        [undefined, { color: 'FF9900', on: 1000, off: 1000 }],
        ['00FF00', { color: '00FF00', on: 1000, off: 1000 }],
        [['00FF00', 500], { color: '00FF00', on: 500, off: 1000 }],
        [{ on: 200 }, { color: 'FF9900', on: 200, off: 1000 }],
        [false as const, false],
    ])('shine on Android: %o gives %o', async (led, light) => {
        platform.android = 8;
        await service.schedule({ id: 1, led, trigger: { at: Date.now() + HOUR } }, 'calendar', 'site0');

        await expect(getScheduled()).resolves.toMatchObject([
            {
                led: light,
                icon: 'res://icon',
                smallIcon: 'res://smallicon',
                color: CoreConstants.CONFIG.notificoncolor,
            },
        ]);
    });

    it('are silent only where the app decides on the sound', async () => {
        await CoreConfig.set(CoreConstants.SETTINGS_NOTIFICATION_SOUND, 0);
        const schedule = () => service.schedule({ id: 1, trigger: { at: Date.now() + HOUR } }, 'calendar', 'site0');

        platform.android = 7;
        await schedule();
        await expect(getScheduled()).resolves.toMatchObject([{ sound: null, foreground: true }]);

        // From Android 8 on, the channel decides on the sound, so the property must be absent
        // rather than null. Rescheduling builds the notification anew for the changed version.
        platform.android = 8;
        await service.rescheduleAll();
        const [notification] = await getScheduled();
        expect(notification).not.toHaveProperty('sound');
    });

    it('have a channel on Android', async () => {
        expect(push.createChannel).not.toHaveBeenCalled();

        platform.android = 8;
        await start();
        expect(push.createChannel).toHaveBeenCalledWith('default-channel-id', expect.any(String), 4);
    });
});
