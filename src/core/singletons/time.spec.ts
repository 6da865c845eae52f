import { CoreTime } from './time';

describe('CoreTime', () => {
    it('runs a function on the first call only', () => {
        const fn = vi.fn();
        const once = CoreTime.once(fn);
        once('a', 1);
        once('b', 2);

        expect(fn.mock.calls).toEqual([['a', 1]]);
    });

    it.each([
        [0, undefined, '0 seconds', '0s'],
        [60, undefined, '1 minute', '1m'],
        [5400, undefined, '1 hour 30 minutes', '1h 30m'],
        [90061, undefined, '1 day 1 hour', '1d 1h 1m 1s'],
        [90061, 3, '1 day 1 hour 1 minute', '1d 1h 1m 1s'],
        [2 * 31536000 + 1, 5, '2 years 1 second', '2y 1s'],
    ])('writes %i seconds in words', (seconds, precision, long, short) => {
        expect(CoreTime.formatTime(seconds, precision)).toBe(long);
        expect(CoreTime.formatTimeShort(seconds)).toBe(short);
    });
});
