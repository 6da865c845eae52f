/*
 * Runs the timer on fake time with a `SiteClock` whose site time is set through `hear`, and logs
 * warnings and attempts to end. Moving the system time without advancing the timers imitates a
 * jump of the device's clock. The cases differ in what `isOver` does: by default it rejects, as if
 * the device were offline.
 */
import { SiteClock } from '@core/utils/site-clock';
import { useApp } from '../../../../testing/unit/app';
import { CoreAttemptTimer } from './timer';

describe('the end of an attempt', () => {
    useApp();

    const MINUTE = 60_000;
    const NOW = 1_800_000_000_000;
    let clock: SiteClock;
    let timer: CoreAttemptTimer;
    let log: string[];
    let isOver: () => Promise<boolean>;

    /** Simulates a response, which always carries the site's time. */
    const hear = (siteTime: number): void => clock.hear(siteTime, Date.now());

    beforeEach(() => {
        vi.useFakeTimers({ now: NOW });
        localStorage.removeItem('SiteClock:timer');
        clock = new SiteClock('SiteClock:timer');
        log = [];
        isOver = async () => Promise.reject(new Error('offline'));
        timer = new CoreAttemptTimer(clock, {
            isOver: () => isOver(),
            warnOfClockJump: () => void log.push('doubt'),
            end: async () => {
                log.push(`end after ${Math.round((clock.now() - NOW) / 1000)} s`);

                // False for a lone first entry, so that end has to be tried again. After a "doubt"
                // entry the first end already succeeds.
                return log.length > 1;
            },
        });
    });

    afterEach(() => {
        timer.destroy();
        vi.useRealTimers();
    });

    test('comes once by the site’s clock, and again when it has to be tried again', async () => {
        vi.setSystemTime(NOW + 60 * MINUTE);
        hear(NOW);
        timer.watch(NOW / 1000 + 60);
        expect(timer.endTime).toBe(NOW / 1000 + 60);
        await vi.advanceTimersByTimeAsync(5 * MINUTE);

        // The first end at 60 s resolves with false, which pauses the timer for 10 s. The second,
        // at 70 s, succeeds and stops it.
        expect(log).toEqual(['end after 60 s', 'end after 70 s']);
        expect(timer.endTime).toBeUndefined();
    });

    test('is put off when the site says that the device’s clock has jumped', async () => {
        hear(NOW);
        timer.watch(NOW / 1000 + 600);
        isOver = async () => {
            // The answer carries the site's time, one minute after the start, so 540 of the 600 s
            // are left.
            hear(NOW + MINUTE);

            return false;
        };
        vi.setSystemTime(NOW + 60 * MINUTE);
        await vi.advanceTimersByTimeAsync(MINUTE);

        expect(log).toEqual([]);
        expect(timer.endTime).toBe(NOW / 1000 + 600);
    });

    test('is put off with a warning when the site can’t be reached, and then follows the measured time', async () => {
        hear(NOW);
        timer.watch(NOW / 1000 + 120);
        vi.setSystemTime(NOW + 60 * MINUTE);
        await vi.advanceTimersByTimeAsync(MINUTE);
        expect(log).toEqual(['doubt']);

        // One measured minute has passed since the start, so the limit of 120 s falls within these
        // two.
        await vi.advanceTimersByTimeAsync(2 * MINUTE);
        expect(log).toEqual(['doubt', 'end after 120 s']);
    });
});
