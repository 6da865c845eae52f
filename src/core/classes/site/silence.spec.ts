import { useAccounts } from '../../../testing/unit/account';
import type { FakeAnswer } from '../../../testing/unit/network';
import { SiteSilence } from './silence';

describe('a site that says nothing', () => {
    const { network, server, signIn } = useAccounts();
    const cacheKey = 'Test:get';
    let count = 0;
    /** Milliseconds, of which none really passes. */
    let waited: number;

    beforeEach(() => {
        const start = Date.now();

        waited = 0;
        vi.spyOn(Date, 'now').mockImplementation(() => start + waited);
        vi.spyOn(SiteSilence.prototype, 'pause').mockImplementation(async time => {
            waited += time;
        });
    });
    afterEach(() => {
        vi.restoreAllMocks();
    });

    test.each([
        { stored: 'old', isInvalid: false, patience: 3_000 },
        { stored: 'wrong', isInvalid: true, patience: 6_000 },
    ])('lets an answer serve that may be $stored after $patience ms', async ({ isInvalid, patience }) => {
        server.functions.get = () => ({ count: ++count });
        const site = await signIn();
        const { count: first } = await site.read<{ count: number }>('get', {}, { cacheKey, getFromCache: false });

        vi.spyOn(site, 'getExpirationDelay').mockReturnValue(-1);
        if (isInvalid) {
            await site.invalidateWsCacheForKey(cacheKey);
        }

        let speak!: () => void;
        const word = new Promise<void>(resolve => (speak = resolve));
        network.answer = async (request): Promise<FakeAnswer | undefined> => {
            await word;

            return server.answer(request);
        };
        waited = 0;
        const received: number[] = [];
        site.readObservable<{ count: number }>('get', {}, { cacheKey }).subscribe(answer =>
            received.push(answer.count),
        );

        await vi.waitFor(() => expect(received).toEqual([first]));
        expect(waited).toBe(patience);
        expect(site.isSilent()).toBe(isInvalid);

        speak();
        await vi.waitFor(() => expect(received).toEqual([first, first + 1]));
        expect(site.isSilent()).toBe(false);
        network.answer = server.answer;
    });

    test('is only slow when it answers something else', async () => {
        const silence = new SiteSilence();
        const call = silence.watch(new Promise(() => undefined));

        waited = 3_000;
        await silence.watch(Promise.resolve('Hello'));

        expect(await silence.lasts(4_000, call)).toBe(true);
        expect(waited).toBe(7_000);
    });
});
