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

    test('gives what comes soon, and nothing in place of what comes late', async () => {
        const answers = [waitBriefly(later('soon', 2_000)), waitBriefly(later('late', 5_000))];

        await vi.advanceTimersByTimeAsync(3_000);
        expect(await Promise.all(answers)).toEqual(['soon', undefined]);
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
