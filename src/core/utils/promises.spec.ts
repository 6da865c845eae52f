/*
 * Checks the promise helpers with short real timers rather than fake ones. `failAfter` supplies
 * rejections at a chosen moment, and the `job` factory writes starts and ends into a shared log,
 * so that the order of events can be compared as a list. The delays in a test matter only relative
 * to each other: they decide which promise settles first, and must stay far enough apart for that
 * order to hold.
 */
import {
    allPromises,
    executeOrderedPromises,
    filterEnabledSites,
    ignoreErrors,
    promiseWorks,
    timeoutPromise,
} from './promises';
import { wait } from './timing';

/**
 * Being async, it gives a rejected promise even for a time of 0 and never throws during the call
 * itself.
 */
const failAfter = async (time: number, message: string): Promise<never> => {
    await wait(time);

    throw new Error(message);
};

describe('waiting for several promises', () => {
    it('waits for all, then fails with the first failure in list order', async () => {
        let lastIsDone = false;
        const last = wait(20).then(() => (lastIsDone = true));

        // The third promise fails first, after 0 ms, yet the second one's error is expected,
        // because the outcomes are searched in list order. `last` needs 20 ms, so the flag proves
        // that the failures did not cut the waiting short.
        await expect(allPromises([last, failAfter(10, 'second'), failAfter(0, 'third')])).rejects.toThrow('second');
        expect(lastIsDone).toBe(true);
    });

    it('resolves at once without promises', async () => {
        await expect(allPromises([])).resolves.toBeUndefined();
        await expect(allPromises()).resolves.toBeUndefined();
    });
});

describe('promises that may fail', () => {
    it('gives the fallback', async () => {
        await expect(ignoreErrors(Promise.resolve(1), 2)).resolves.toBe(1);
        await expect(ignoreErrors(failAfter(0, 'x'), [])).resolves.toEqual([]);
        await expect(ignoreErrors(failAfter(0, 'x'), undefined)).resolves.toBeUndefined();
    });

    // The flag tells whether an error must be logged. "Failed to parse URL" starts like a network
    // failure but doesn't fit that pattern, so it is logged, with its token masked. The message
    // about the imported module doesn't fit the pattern either, so it is up to `isCodeMissing` to
    // recognise it.
    it.each([
        [new TypeError("Cannot read properties of undefined (reading 'id')"), true],
        [new ReferenceError('site is not defined'), true],
        [new RangeError('Invalid time value'), true],
        [new TypeError('Failed to parse URL from //[/a.png?token=0123456789abcdef'), true],
        [new TypeError('Failed to fetch'), false],
        [new TypeError('error loading dynamically imported module'), false],
        [new Error('The site refuses this'), false],
    ])('logs only programming errors, without secrets: %s', async (error, isLogged) => {
        const log = vi.spyOn(console, 'error').mockReturnValue();
        await ignoreErrors(Promise.reject(error));
        // The calls are read before the spy is restored, and the spy is restored before the
        // checks, so a failing check can't leave the console silenced for later tests.
        const logged = log.mock.calls.join();
        log.mockRestore();

        expect(logged.includes(error.name)).toBe(isLogged);
        expect(logged).not.toContain('0123456789abcdef');
    });

    it('tells whether they worked', async () => {
        // A promise works when it resolves, even if its value is false.
        await expect(promiseWorks(Promise.resolve(false))).resolves.toBe(true);
        await expect(promiseWorks(failAfter(0, 'x'))).resolves.toBe(false);
    });

    it('gives up after a time', async () => {
        await expect(timeoutPromise(Promise.resolve('value'), 10)).resolves.toBe('value');
        await expect(timeoutPromise(failAfter(0, 'own failure'), 50)).rejects.toThrow('own failure');
        // The rejection is a plain object and not an `Error`, hence the comparison with `toEqual`.
        await expect(timeoutPromise(wait(50), 5)).rejects.toEqual({ timeout: true });
    });
});

describe('jobs in order', () => {
    /** A job that notes when it starts and ends. */
    const job = (log: string[], name: string, blocking: boolean, time = 5, fails = false) => ({
        blocking,
        // The end is noted before the failure is thrown, so a failing job leaves both marks in the
        // log.
        function: async () => {
            log.push(`+${name}`);
            await wait(time);
            log.push(`-${name}`);

            if (fails) {
                throw new Error(name);
            }
        },
    });

    it('goes on after a failure and reports the first one', async () => {
        const log: string[] = [];
        // Both `a` and `b` fail, which shows that the error of the earlier item is the one
        // reported and that `c` still gets its turn.
        const items = [job(log, 'a', true, 5, true), job(log, 'b', true, 5, true), job(log, 'c', true)];

        await expect(executeOrderedPromises(items)).rejects.toThrow('a');
        expect(log).toEqual(['+a', '-a', '+b', '-b', '+c', '-c']);
    });

    it('lets only blocking jobs hold up the next ones', async () => {
        const log: string[] = [];

        await executeOrderedPromises([
            job(log, 'a', true),
            job(log, 'b', false, 30),
            job(log, 'c', false, 20),
            job(log, 'd', true, 5),
        ]);

        // `b`, `c` and `d` all depend on `a` alone and start together once it ends. They then
        // finish by duration: `d` after 5 ms, `c` after 20 and `b` after 30.
        expect(log).toEqual(['+a', '-a', '+b', '+c', '+d', '-d', '-c', '-b']);
    });

    it('starts nothing during the call, and survives a job that throws', async () => {
        const log: string[] = [];
        const throwing = () => {
            throw new Error('no promise');
        };
        const done = executeOrderedPromises([{ function: throwing, blocking: true }, job(log, 'a', true)]);

        // Even the first job starts from a `then` callback, so nothing can have run yet when the
        // call returns.
        expect(log).toEqual([]);
        // The job that throws before giving a promise is logged and counts as done, so this
        // doesn't reject.
        await done;
        expect(log).toEqual(['+a', '-a']);
    });
});

describe('sites where something is enabled', () => {
    const isEnabled = async (siteId: string, disabled: string): Promise<boolean> => {
        if (siteId === 'broken') {
            throw new Error('No answer');
        }

        return siteId !== disabled;
    };

    // The site `b` is the disabled one, passed on as the extra argument. Without `checkAll` only
    // the first site is asked and its answer holds for the whole list: `['a', 'b']` comes back
    // complete although `b` is disabled, and `['b', 'a']` comes back empty. A check that fails
    // counts as disabled.
    it.each([
        { sites: ['a', 'b', 'c'], checkAll: true, expected: ['a', 'c'] },
        { sites: ['a', 'broken'], checkAll: true, expected: ['a'] },
        { sites: ['a', 'b'], checkAll: false, expected: ['a', 'b'] },
        { sites: ['b', 'a'], checkAll: false, expected: [] },
        { sites: ['broken', 'a'], checkAll: false, expected: [] },
        { sites: [], checkAll: false, expected: [] },
    ])('$sites, all checked: $checkAll', async ({ sites, checkAll, expected }) => {
        await expect(filterEnabledSites(sites, isEnabled, checkAll, 'b')).resolves.toEqual(expected);
    });
});
