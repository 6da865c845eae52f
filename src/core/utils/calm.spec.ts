/*
 * Moves a faked clock while parts begin and end loading, and looks at whether work behind
 * untilCalm has been done. The module keeps the loading parts, the last end and the pending
 * promise between calls, so each test is framed by resetCalm.
 */
import { beginLoading, beginStart, endLoading, resetCalm, untilCalm } from './calm';

describe('work that can wait', () => {
    const begin = (): { isDone: boolean } => {
        const work = { isDone: false };
        void untilCalm().then(() => (work.isDone = true));

        return work;
    };

    beforeEach(() => {
        // Pauses and the limit are computed from performance.now, which therefore has to advance
        // together with the timers.
        vi.useFakeTimers({ toFake: ['setTimeout', 'performance'] });
        resetCalm();
    });
    afterEach(() => {
        vi.useRealTimers();
        resetCalm();
    });

    it('begins at once when nobody waits', async () => {
        const work = begin();
        await vi.advanceTimersByTimeAsync(0);

        expect(work.isDone).toBe(true);
    });

    it('begins after the last page of a start has loaded', async () => {
        beginStart();
        const work = begin();
        await vi.advanceTimersByTimeAsync(3000);
        beginLoading('menu');
        endLoading('menu');
        await vi.advanceTimersByTimeAsync(500);
        beginLoading('courses');
        await vi.advanceTimersByTimeAsync(3000);
        expect(work.isDone).toBe(false);

        endLoading('courses');
        // Loading ended 6500 ms into the test. The check at 7000 finds 500 ms of the pause left,
        // and the one at 7500 lets the work go, before the limit of 10,000 could.
        await vi.advanceTimersByTimeAsync(2000);
        expect(work.isDone).toBe(true);
    });

    it('is put off for some seconds at most', async () => {
        beginLoading('dead network');
        const work = begin();
        await vi.advanceTimersByTimeAsync(11_000);

        expect(work.isDone).toBe(true);
        endLoading('dead network');
    });
});
