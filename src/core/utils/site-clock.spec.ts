/*
 * Plays a site and a device on fake timers and checks what `SiteClock` makes of their times.
 * Advancing the timers lets time pass for both `Date.now()` and `performance.now()`, while
 * `vi.setSystemTime` moves only the former, as when somebody changes the device's clock. The
 * difference between the two is how the clock notices a jump.
 */
import { SiteClock } from './site-clock';

describe('the clock of a site', () => {
    const MINUTE = 60_000;
    const HOUR = 60 * MINUTE;
    const NOW = 1_800_000_000_000;
    const KEY = 'SiteClock:test';
    let clock: SiteClock;

    /** The site answers after two seconds, and tells the second in which it did. */
    const hear = (siteTime: number): void => {
        const sentAt = Date.now();
        vi.advanceTimersByTime(2000);
        // With an hour's lead, the site tells NOW - HOUR + 1000. The lead must then lie between
        // HOUR - 2000 and HOUR + 1000, and 0 is raised to the lower bound.
        clock.hear(Math.floor((siteTime + 1500) / 1000) * 1000, sentAt);
    };

    beforeEach(() => {
        localStorage.removeItem(KEY);
        vi.useFakeTimers({ now: NOW });
        clock = new SiteClock(KEY);
    });

    afterEach(() => void vi.useRealTimers());

    test.each([
        ['right', 0],
        ['an hour fast', HOUR],
        ['a month fast', 30 * 24 * HOUR],
        ['an hour slow', -HOUR],
    ])('tells the site’s time on a device whose clock is %s, also after a start without a connection', (_, lead) => {
        expect(clock.isSure).toBe(false);
        hear(NOW - lead);
        expect(clock.isSure).toBe(true);

        // The second clock has heard nothing and takes the lead from the storage, as after a
        // restart.
        for (const device of [clock, new SiteClock(KEY)]) {
            expect(Math.abs(device.now() - (NOW + 2000 - lead))).toBeLessThanOrEqual(2000);
            expect(device.toDeviceTime(device.now())).toBe(Date.now());
        }
    });

    test('doesn’t waver with slow answers', () => {
        hear(NOW - HOUR);
        const lead = Date.now() - clock.now();

        // These pauses shift where in a second the answer falls, so the site cuts off a different
        // part each time. The known lead stays within the bounds and must not move.
        for (const pause of [300, 700, 1100]) {
            vi.advanceTimersByTime(pause);
            hear(Date.now() - lead);
            expect(Date.now() - clock.now()).toBe(lead);
        }
    });

    test('goes on when the device’s clock is put back, and has to be told again when it was put forward', () => {
        hear(NOW);
        vi.advanceTimersByTime(HOUR);
        const time = clock.now();

        vi.setSystemTime(Date.now() - HOUR);
        expect(clock.now()).toBe(time);
        expect(clock.isSure).toBe(true);

        // A jump forward could also be sleep, so the lead isn't adjusted, and the clock is unsure
        // until the site answers.
        vi.setSystemTime(Date.now() + 3 * HOUR);
        expect(clock.isSure).toBe(false);
        hear(time);
        expect(clock.isSure).toBe(true);
        expect(Math.abs(clock.now() - time - 2000)).toBeLessThanOrEqual(2000);
    });

    test('tells whole milliseconds also after the device’s clock was put back: ids are made of them', () => {
        hear(NOW);
        // Browsers tell parts of them.
        vi.spyOn(performance, 'now').mockReturnValue(performance.now() + 0.3);
        // The jump is added to the lead, so a fraction in it would end up in `now()`.
        vi.setSystemTime(Date.now() - HOUR);
        expect(clock.now() % 1).toBe(0);

        // Earlier versions of the app have kept such a lead.
        localStorage.setItem(KEY, '1000.3');
        expect(new SiteClock(KEY).now() % 1).toBe(0);
    });

    test('tells the time also where the storage is full', () => {
        const setItem = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
            throw new DOMException('', 'QuotaExceededError');
        });

        try {
            hear(NOW - HOUR);
            // Two seconds pass in `hear`, and the lead may be short by two more.
            expect(Math.abs(clock.now() - (NOW - HOUR))).toBeLessThanOrEqual(4000);
        } finally {
            setItem.mockRestore();
        }
    });

    test('goes by the page’s own clock where the site can’t be asked', () => {
        hear(NOW);
        const time = clock.now();
        expect(clock.ignoreJump()).toBe(false);

        vi.setSystemTime(Date.now() + HOUR);
        // Origin and lead both move by the hour, which keeps the time and leaves no jump for the
        // next call.
        expect(clock.ignoreJump()).toBe(true);
        expect(clock.now()).toBe(time);
        expect(clock.ignoreJump()).toBe(false);
    });
});
