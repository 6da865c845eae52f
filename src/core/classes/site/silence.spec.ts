/*
 * Checks how long a reader waits for a call when a stored answer exists, and what follows when the
 * real answer comes late. The timing tests drive `SiteSilence` directly on a fake clock, with a
 * ping that answers at once or never. The last test goes through a signed-in account in real time,
 * with the waiting decision mocked, so that only the delivery of both answers is examined.
 */
import { CoreEvents } from '@core/singletons/events';
import { useAccounts } from '../../../testing/unit/account';
import type { FakeAnswer } from '../../../testing/unit/network';
import { SiteSilence } from './silence';

describe('a site that says nothing', () => {
    const { network, server, signIn } = useAccounts();

    afterEach(() => {
        // The last test polls in real time, so the fake clock must not outlive the test that set
        // it.
        vi.useRealTimers();
        vi.restoreAllMocks();
    });

    describe('to a question of somebody with a stored answer', () => {
        const never = new Promise<never>(() => undefined);
        const later = (time: number): Promise<void> => new Promise(resolve => setTimeout(resolve, time));

        // The ping starts after 1,000 ms and fails 1,500 ms later, so "gone" is known at 2,500 ms,
        // before the normal wait of 3,000 ends. "slow" and invalidated goes on in steps of 500
        // until the call ends at 7,000; "stuck" gives up at 20,000.
        test.each([
            { site: 'gone', isReachable: false, isInvalidated: false, callTakes: 30_000, serves: 3_000 },
            { site: 'gone', isReachable: false, isInvalidated: true, callTakes: 30_000, serves: 3_000 },
            { site: 'slow', isReachable: true, isInvalidated: false, callTakes: 7_000, serves: 3_000 },
            { site: 'slow', isReachable: true, isInvalidated: true, callTakes: 7_000, serves: undefined },
            { site: 'stuck', isReachable: true, isInvalidated: true, callTakes: 60_000, serves: 20_000 },
            { site: 'quick', isReachable: true, isInvalidated: false, callTakes: 2_000, serves: undefined },
        ])(
            'The site is $site, the stored answer wrong: $isInvalidated → it serves after $serves ms',
            async ({ isReachable, isInvalidated, callTakes, serves }) => {
                vi.useFakeTimers();
                const silence = new SiteSilence(() => (isReachable ? Promise.resolve() : never));
                const start = Date.now();
                const call = silence.watch(later(callTakes));
                // Not awaited yet: its timers fire only when the clock is advanced below.
                const result = silence
                    .shouldUseCache(call, isInvalidated)
                    .then(shouldUseCache => [shouldUseCache, Date.now() - start]);

                await vi.advanceTimersByTimeAsync(90_000);
                const [shouldUseCache, time] = await result;

                expect(shouldUseCache).toBe(serves !== undefined);
                // The margin of 500 ms is one polling step of the longer wait.
                expect(time).toBeLessThanOrEqual((serves ?? callTakes) + 500);
            },
        );

        test('The next one learns sooner that the site is gone, until it speaks again', async () => {
            vi.useFakeTimers();
            const silence = new SiteSilence(() => never);

            void silence.watch(never);
            await vi.advanceTimersByTimeAsync(3_000);
            expect(silence.isSilent()).toBe(true);

            // While the site is silent the wait is 500 ms instead of 3,000, so this small advance
            // is enough.
            const next = silence.shouldUseCache(never, false);
            await vi.advanceTimersByTimeAsync(500);
            expect(await next).toBe(true);

            await silence.watch(Promise.resolve('Hello'));
            expect(silence.isSilent()).toBe(false);
        });
    });

    test('is not waited for, and its answer is shown when it comes', async () => {
        let count = 0;
        server.functions.get = () => ({ count: ++count });
        const site = await signIn();
        const cacheKey = 'Test:get';
        await site.read('get', {}, { cacheKey });
        // Makes the stored answer stale, so that the next read asks the network again.
        await site.invalidateWsCacheForKey(cacheKey);

        let speak!: () => void;
        const word = new Promise<void>(resolve => (speak = resolve));
        network.answer = async (request): Promise<FakeAnswer | undefined> => {
            await word;

            return server.answer(request);
        };
        // Set on the prototype because the site's own instance is out of reach here.
        vi.spyOn(SiteSilence.prototype, 'shouldUseCache').mockResolvedValue(true);
        let isTold = false;
        CoreEvents.once('late_response', () => (isTold = true), site.getId());
        const received: number[] = [];
        site.readObservable<{ count: number }>('get', {}, { cacheKey }).subscribe(answer =>
            received.push(answer.count),
        );
        // The stored 1 has to arrive while the request is still held back.
        await vi.waitFor(() => expect(received).toEqual([1]));

        speak();
        await vi.waitFor(() => expect(received).toEqual([1, 2]));
        await vi.waitFor(() => expect(isTold).toBe(true));
        network.answer = server.answer;
    });
});
