/*
 * Checks the timing helpers on fake timers, where time moves only when a test advances it, so
 * limits can be met to the millisecond. The async ways of advancing also let promise callbacks run
 * in between.
 */
import { debounce, nextTicks, throttle, waitFor } from './timing';

describe('timing', () => {
    beforeEach(() => {
        vi.useFakeTimers();
    });

    afterEach(() => {
        vi.useRealTimers();
    });

    it('keeps the order of ticks, after pending continuations', async () => {
        const log: string[] = [];
        const ticks = [nextTicks(1).then(() => log.push('first')), nextTicks(1).then(() => log.push('second'))];
        // This chain starts last and needs several promise turns, yet must be logged first: a tick
        // has to outlast continuations that are already pending.
        void Promise.resolve()
            .then(() => undefined)
            .then(() => log.push('continuation'));

        await vi.runAllTimersAsync();
        await Promise.all(ticks);

        expect(log).toEqual(['continuation', 'first', 'second']);
    });

    it('throttles: the first call runs, those during the wait are dropped', async () => {
        const fn = vi.fn();
        const throttled = throttle(fn, 1000);

        for (const argument of ['a', 'b', 'c']) {
            throttled(argument);
            await vi.advanceTimersByTimeAsync(50);
        }
        expect(fn.mock.calls).toEqual([['a']]);

        // The loop ended at 150 ms, so this leads to 1050, just past the wait that 'a' began at 0.
        await vi.advanceTimersByTimeAsync(900);
        throttled('d');
        throttled('e');
        expect(fn.mock.calls).toEqual([['a'], ['d']]);
    });

    it('debounces: only the last call of a burst runs', async () => {
        const fn = vi.fn();
        const debounced = debounce(fn, 300);

        for (const argument of ['a', 'b', 'c']) {
            debounced(argument);
            await vi.advanceTimersByTimeAsync(100);
        }
        // 'c' was called at 200 ms and the loop ended at 300. This leads to 499, one short of the
        // 300 ms that 'c' has to wait.
        await vi.advanceTimersByTimeAsync(199);
        expect(fn).not.toHaveBeenCalled();

        await vi.advanceTimersByTimeAsync(1);
        expect(fn.mock.calls).toEqual([['c']]);
    });

    it('waits for a condition, until cancelled', async () => {
        let isTrue = false;
        const resolved = vi.fn();
        const cancelled = vi.fn();

        void waitFor(() => isTrue, 50).then(resolved);
        const wait = waitFor(() => isTrue, 50);
        void wait.then(cancelled);

        await vi.advanceTimersByTimeAsync(100);
        expect(resolved).not.toHaveBeenCalled();

        // Cancelled before the condition holds: the other wait must still resolve at its next
        // check, and neither may leave a timer behind.
        wait.cancel();
        isTrue = true;
        await vi.advanceTimersByTimeAsync(50);
        expect(resolved).toHaveBeenCalledOnce();
        expect(cancelled).not.toHaveBeenCalled();
        expect(vi.getTimerCount()).toBe(0);

        // Nobody advances the timers here, so a condition that already holds must resolve without
        // waiting for one.
        await waitFor(() => isTrue, 50);
    });
});
