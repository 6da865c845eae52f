/*
 * Checks how long CoreCache gives out a value, and what invalidating and clearing leave behind.
 */
import { CoreCache } from './cache';

describe('CoreCache', () => {
    // The fake clock also drives Date.now(), from which the cache reckons age.
    beforeEach(() => vi.useFakeTimers({ now: Date.now() }));
    afterEach(() => vi.useRealTimers());

    it('gives a value for five minutes, and an old one on demand', () => {
        const cache = new CoreCache();
        expect(cache.setValue('a', 'size', 0)).toBe(0);

        // The limit itself still counts as fresh: at 300000 ms the value is given, at 300001 it is
        // too old.
        vi.advanceTimersByTime(300000);
        expect(cache.getValue('a', 'size')).toBe(0);
        vi.advanceTimersByTime(1);
        expect([cache.getValue('a', 'size'), cache.getValue('a', 'size', true)]).toEqual([undefined, 0]);
    });

    it('invalidates one entry, and clears all', () => {
        const cache = new CoreCache();
        cache.setValue('a', 'size', 1);
        cache.setValue('b', 'size', 2);
        cache.setValue('b', 'nothing', null);
        cache.invalidate('a');

        expect([cache.getValue('a', 'size'), cache.getValue('a', 'size', true)]).toEqual([undefined, 1]);
        // A stored null reads as undefined, even when age is ignored.
        expect([cache.getValue('b', 'size'), cache.getValue('b', 'nothing', true)]).toEqual([2, undefined]);
        cache.clear();
        expect(cache.getValue('b', 'size', true)).toBeUndefined();
    });
});
