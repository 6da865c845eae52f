/*
 * Checks scheduling, permission, events and removal of notifications, with a fake `Notification`
 * class that lists what is on the screen and a fake clock that tests move by hand. Each test gets
 * a new service, because the service remembers the answer about the permission along with its
 * lists. Events are written down as text, such as "cancel a", so that one comparison covers both
 * their kind and their order.
 */
import type { LocalNotification, LocalNotificationEventName } from '@core/native/local-notifications';
import { FakeNotification } from '../../../../testing/unit/notification';
import { LocalNotificationsMock } from './local-notifications';

describe('notifications of a browser', () => {
    const DAY = 86_400_000;
    let notifications: LocalNotificationsMock;
    let events: string[];

    // Counts from the fake clock at the moment of the call, so times given after the clock was
    // moved start from there.
    const at = (seconds: number) => ({ at: new Date(Date.now() + seconds * 1000) });
    const getTitles = () => FakeNotification.shown.map(({ title }) => title);
    const schedule = async (...records: LocalNotification[]): Promise<void> => {
        await notifications.schedule(records);
    };

    beforeEach(() => {
        vi.useFakeTimers();
        vi.stubGlobal('Notification', FakeNotification);
        FakeNotification.shown = [];
        notifications = new LocalNotificationsMock();
        events = [];

        const names: LocalNotificationEventName[] = [
            'trigger',
            'click',
            'clear',
            'clearall',
            'cancel',
            'schedule',
            'update',
        ];
        // `clearall` comes without a record, and trimming leaves just its name.
        names.forEach(name =>
            notifications.on(name).subscribe(record => events.push([name, record?.title].join(' ').trim())),
        );
    });

    afterEach(() => {
        vi.useRealTimers();
        vi.unstubAllGlobals();
    });

    it('asks for the permission when there is something to show, with the next tap', async () => {
        const isActive = vi.spyOn(navigator.userActivation, 'isActive', 'get');
        const click = async (isByUser: boolean): Promise<void> => {
            isActive.mockReturnValue(isByUser);
            document.body.click();
            // The waiting code reads the flag only after its click promise has resolved, so the
            // flag must not fall before that has run.
            await vi.advanceTimersByTimeAsync(0);
            isActive.mockReturnValue(false);
        };
        // The apps of other test files may still wait for one.
        await click(true);
        const ask = vi.spyOn(FakeNotification, 'requestPermission');
        FakeNotification.permission = 'default';

        // This only reads the present state and waits for no click, so the tap after it must not
        // lead to a question.
        await notifications.requestPermission();
        await click(true);
        expect(ask).not.toHaveBeenCalled();

        const permission = notifications.hasPermission();
        // A click without the user's activation sends the code back to wait for the next one.
        await click(false);
        expect(ask).not.toHaveBeenCalled();
        await click(true);
        await expect(permission).resolves.toBe(true);
        isActive.mockRestore();
        // The fake class is shared between the tests, and `beforeEach` resets only its list.
        FakeNotification.permission = 'granted';
    });

    it('shows each at its time, with one timer', async () => {
        await schedule(
            { id: 3, title: 'c', trigger: at(30) },
            { id: 1, title: 'a', trigger: { at: Date.now() + 10_000 } },
            { id: 2, title: 'b', trigger: at(20), text: ['x', 'y'], data: { component: 'test' } },
            { title: 'without id', trigger: at(20) },
        );
        await schedule({ id: 9, title: 'at once' });

        expect(getTitles()).toEqual(['at once']);
        expect(vi.getTimerCount()).toBe(1);
        // Sorted by time, not in the order given, and the one without an id is left out.
        await expect(notifications.getScheduledIds()).resolves.toEqual([1, 2, 3]);

        // The timer fires at 10 seconds for "a", is set again for the remaining 10, and then shows
        // both that are due at 20.
        await vi.advanceTimersByTimeAsync(20_000);
        expect(getTitles()).toEqual(['at once', 'a', 'b', 'without id']);
        expect(FakeNotification.shown[2]).toMatchObject({ body: 'x,y', tag: 'test', data: { component: 'test' } });
        await expect(notifications.getTriggeredIds()).resolves.toEqual([9, 1, 2]);
        await expect(notifications.isTriggered(2)).resolves.toBe(true);
        // Scheduling an id anew takes back that it was triggered, although the older record stays
        // in the list of shown ones.
        await schedule({ id: 2, title: 'b again', trigger: at(60) });
        await expect(notifications.isTriggered(2)).resolves.toBe(false);
        await notifications.cancel(2);
        // `get` looks only among the scheduled ones, so an id that was shown before is unknown
        // once it is cancelled.
        await expect(notifications.get(2)).rejects.toThrow('Invalid Notification Id.');
        await expect(notifications.get(3)).resolves.toMatchObject({ title: 'c' });

        await vi.advanceTimersByTimeAsync(10_000);
        expect(getTitles()).toContain('c');
        expect(vi.getTimerCount()).toBe(0);
    });

    it('waits for a time months ahead', async () => {
        // A timer holds at most 2 ** 31 - 1 milliseconds, nearly 24.9 days. The service therefore
        // wakes after about 24.9 and 49.7 days, finds nothing due, and sets the timer for what is
        // left.
        await schedule({ id: 1, title: 'far', trigger: { at: Date.now() + 60 * DAY } });

        await vi.advanceTimersByTimeAsync(59 * DAY);
        expect(getTitles()).toEqual([]);

        await vi.advanceTimersByTimeAsync(DAY);
        expect(getTitles()).toEqual(['far']);
    });

    it('cancels and changes what was not shown yet', async () => {
        await schedule(
            { id: 1, title: 'a', trigger: at(10) },
            { id: 2, title: 'b', trigger: at(20) },
            { id: 3, title: 'c', trigger: at(30) },
        );
        events = [];

        // Nothing has the id 7, so neither cancelling nor updating it may emit an event.
        await notifications.cancel([1, 7]);
        notifications.update({ id: 7, title: 'unknown' });
        notifications.update({ id: 2, title: 'later', trigger: at(40) });
        expect(events).toEqual(['cancel a', 'update later']);

        // Passes the old time of the second one, 20 seconds, at which nothing may appear any more.
        await vi.advanceTimersByTimeAsync(30_000);
        expect(getTitles()).toEqual(['c']);

        await vi.advanceTimersByTimeAsync(10_000);
        expect(getTitles()).toEqual(['c', 'later']);
    });

    it('takes shown ones off the screen', async () => {
        // Without a trigger the time counts as 0, so all four are shown at once.
        await schedule({ id: 1, title: 'a' }, { id: 2, title: 'b' }, { id: 3, title: 'c' }, { id: 4, title: 'd' });
        events = [];

        FakeNotification.shown[0].dispatchEvent(new Event('click'));
        // The click has already closed the first one, so only the second is left to clear.
        await notifications.clear([1, 2]);
        expect(events).toEqual(['click a', 'clear b']);
        expect(getTitles()).toEqual(['c', 'd']);
        await expect(notifications.isPresent(2)).resolves.toBe(false);
        await expect(notifications.isPresent(3)).resolves.toBe(true);

        await notifications.clearAll();
        expect(getTitles()).toEqual([]);
        expect(events.at(-1)).toBe('clearall');
    });

    it('keeps track of a notification that replaced an older one with its id', async () => {
        const record = { id: 1, title: 'a', data: { component: 'test' } };
        await schedule(record);
        // Both have the tag "test" from their component, so the second takes the place of the
        // first. A close event of the first must not make the service forget the second, which is
        // why it compares the objects and not just the ids.
        await schedule(record);
        await vi.advanceTimersByTimeAsync(0);

        expect(getTitles()).toEqual(['a']);
        await expect(notifications.isPresent(1)).resolves.toBe(true);
        await notifications.clear(1);
        expect(getTitles()).toEqual([]);
    });

    it('shows them through the service worker where the page may not, and hears of their clicks', async () => {
        // Uses the fake class directly, because the global `Notification` can't be constructed in
        // this test.
        const showNotification = async (title: string, options: NotificationOptions) =>
            void new FakeNotification(title, options);
        const worker = Object.assign(new EventTarget(), {
            ready: Promise.resolve({ showNotification, getNotifications: async () => FakeNotification.shown }),
        });
        const spy = vi.spyOn(navigator, 'serviceWorker', 'get').mockReturnValue(worker as ServiceWorkerContainer);
        onTestFinished(() => spy.mockRestore());
        // Like the browser of a phone, it has a permission but can't be constructed.
        vi.stubGlobal('Notification', { permission: 'granted', requestPermission: async () => 'granted' });
        // Made anew after the worker is in place, since the constructor is where the service
        // starts to listen to it.
        notifications = new LocalNotificationsMock();
        const clicked = vi.fn();
        notifications.on('click').subscribe(clicked);
        const record = { id: 1, title: 'a', text: 'Tomorrow', data: { component: 'test', instanceId: 7 } };

        await schedule(record, { id: 2, title: 'b' });
        // `schedule` doesn't wait for the worker, so the pending promises get their turn here.
        await vi.advanceTimersByTimeAsync(0);
        expect(FakeNotification.shown).toMatchObject([{ title: 'a', body: 'Tomorrow' }, { title: 'b' }]);

        await notifications.clear(2);
        expect(getTitles()).toEqual(['a']);

        worker.dispatchEvent(new MessageEvent('message', { data: 'something else' }));
        // Through the worker, `data` holds the whole record and not just the record's own data, so
        // the click can give it back.
        worker.dispatchEvent(
            new MessageEvent('message', { data: { clickedNotification: FakeNotification.shown[0].data } }),
        );
        expect(clicked.mock.calls).toEqual([[record]]);
        await expect(notifications.isPresent(1)).resolves.toBe(false);
    });

    it('does not wait for ever for a user who is asked for the permission', async () => {
        vi.spyOn(FakeNotification, 'requestPermission').mockReturnValue(new Promise(() => undefined));
        const scheduled = schedule({ id: 1, title: 'a', trigger: at(10) });

        // Scheduling waits 500 milliseconds for an answer and then goes on without one. Awaiting
        // it before the clock moves would hang.
        await vi.advanceTimersByTimeAsync(1000);
        await scheduled;
        await expect(notifications.getScheduledIds()).resolves.toEqual([1]);
        // `afterEach` doesn't restore spies, and this one would leave later questions without an
        // answer.
        vi.restoreAllMocks();
    });

    it('schedules nothing in a browser without notifications', async () => {
        vi.unstubAllGlobals();
        // Kept by hand, since deleting a property is nothing that `unstubAllGlobals` could undo.
        const { Notification } = window;
        Reflect.deleteProperty(window, 'Notification');

        // The missing permission rejects at once and not by a timeout, so `schedule` returns
        // before it adds anything.
        await schedule({ id: 1, title: 'a', trigger: at(10) });

        await expect(notifications.getScheduledIds()).resolves.toEqual([]);
        await expect(notifications.hasPermission()).rejects.toThrow(
            'This browser does not support desktop notification',
        );
        Object.assign(window, { Notification });
    });
});
