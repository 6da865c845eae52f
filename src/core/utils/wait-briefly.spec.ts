import { waitBriefly } from './wait-briefly';

describe('a brief wait', () => {
    beforeEach(() => {
        vi.useFakeTimers();
    });
    afterEach(() => {
        vi.useRealTimers();
    });

    const later = <T>(value: T, time: number): Promise<T> =>
        new Promise(resolve => setTimeout(() => resolve(value), time));

    test('gives what comes soon, and hands over what comes late', async () => {
        const onLate = vi.fn();
        const answers = [
            waitBriefly(later('soon', 2_000), undefined, onLate),
            waitBriefly(later('late', 5_000), undefined, onLate),
        ];

        await vi.advanceTimersByTimeAsync(3_000);
        expect(await Promise.all(answers)).toEqual(['soon', undefined]);
        expect(onLate).not.toHaveBeenCalled();

        await vi.advanceTimersByTimeAsync(2_000);
        expect(onLate).toHaveBeenCalledExactlyOnceWith('late');
    });

    test('passes on a failure, unless nobody waits any more', async () => {
        await expect(waitBriefly(Promise.reject(new Error('No')))).rejects.toThrow('No');

        const answer = waitBriefly(later(undefined, 10_000).then(() => Promise.reject(new Error('Too late'))));
        await vi.advanceTimersByTimeAsync(4_000);
        expect(await answer).toBeUndefined();
        await vi.advanceTimersByTimeAsync(6_000);
    });

    test('is shorter where the site says nothing', async () => {
        const answer = waitBriefly(later('here', 600), { isSilent: () => true });

        await vi.advanceTimersByTimeAsync(600);
        expect(await answer).toBeUndefined();
    });
});
