import { beginLoading, beginStart, endLoading, untilCalm } from './calm';

describe('work that can wait', () => {
    const begin = (): { isDone: boolean } => {
        const work = { isDone: false };
        void untilCalm().then(() => (work.isDone = true));

        return work;
    };

    const endStart = (): void => {
        beginLoading('start');
        endLoading('start');
    };

    beforeEach(async () => {
        // Other tests may have left a start that never ended, and work that waits for it.
        endStart();
        await untilCalm();
        vi.useFakeTimers({ toFake: ['setTimeout', 'performance'] });
        // This clock begins at 0.
        endStart();
        await vi.advanceTimersByTimeAsync(1000);
    }, 15_000);
    afterEach(() => vi.useRealTimers());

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
