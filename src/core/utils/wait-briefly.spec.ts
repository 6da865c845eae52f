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
        const answers = [waitBriefly(later('soon', 2_000), onLate), waitBriefly(later('late', 5_000), onLate)];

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

    test('is shorter after one in vain, until something comes again', async () => {
        const wait = async (time: number): Promise<string | undefined> => {
            const answer = waitBriefly(later('here', time));
            await vi.advanceTimersByTimeAsync(time + 4_000);

            return answer;
        };

        await wait(70_000);
        void waitBriefly(new Promise(() => undefined));
        await vi.advanceTimersByTimeAsync(4_000);
        expect(await wait(600)).toBeUndefined();
        expect(await wait(600)).toBe('here');
    });
});
