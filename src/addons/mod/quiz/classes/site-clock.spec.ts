/*
 * Runs SiteClock on fake timers that start at NOW and checks how the lead is found, when it stops
 * being sure and how it is carried over a jump. Advancing the timers moves Date and
 * performance.now together, while setSystemTime moves Date alone, and that difference is what the
 * clock takes for a jump.
 */
import { SiteClock } from './site-clock';

describe('the clock of the site', () => {
    const HOUR = 3600;
    const NOW = 1_800_000_000;
    let clock: SiteClock;

    beforeEach(() => {
        vi.useFakeTimers({ now: NOW * 1000 });
        clock = new SiteClock();
    });

    afterEach(() => void vi.useRealTimers());

    // Two seconds are below the tolerance and count as no lead.
    test.each([
        ['right', NOW - 2, 0],
        ['an hour ahead', NOW - HOUR, HOUR],
        ['an hour behind', NOW + HOUR, -HOUR],
    ])('The end of an exam is found on a device whose clock is %s', (_, siteTime, lead) => {
        expect(clock.isSure).toBe(false);
        clock.set(siteTime);

        expect(clock.isSure).toBe(true);
        expect(clock.toDeviceTime(NOW)).toBe(NOW + lead);
    });

    test('After a jump of the device’s clock the site has to be asked again', () => {
        clock.set(NOW);
        vi.advanceTimersByTime(HOUR * 1000);
        expect(clock.isSure).toBe(true);

        // The timers stand at NOW plus one hour, so this is a jump of one hour.
        vi.setSystemTime((NOW + 2 * HOUR) * 1000);
        expect(clock.isSure).toBe(false);

        clock.set(NOW + HOUR);
        expect(clock.isSure).toBe(true);
        expect(clock.toDeviceTime(NOW + HOUR + 60)).toBe(NOW + 2 * HOUR + 60);
    });

    test.each([
        ['forward', HOUR],
        ['back', -HOUR],
    ])('Where the site can’t be asked, a clock that was put %s changes nothing', (_, jump) => {
        const end = NOW + HOUR / 2;

        vi.advanceTimersByTime(60_000);
        expect(clock.ignoreJump()).toBe(false);
        expect(clock.toDeviceTime(end)).toBe(end);

        // Sixty seconds have really passed, so only the rest is the jump.
        vi.setSystemTime((NOW + 60 + jump) * 1000);
        expect(clock.ignoreJump()).toBe(true);
        expect(clock.toDeviceTime(end)).toBe(end + jump);
        expect(clock.ignoreJump()).toBe(false);
    });
});
