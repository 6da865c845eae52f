/*
 * Checks the promise that is settled from outside, the cancellable one and the queue that builds
 * on the former. Promised values also serve as gates here: a queued job returns one and so keeps
 * running until the test settles it, which lets the test look at the queue between two steps.
 * `settled` tells whether a promise is still pending without waiting for it forever.
 */
import { CoreCancellablePromise } from './cancellable-promise';
import { CorePromisedValue } from './promised-value';
import { CoreQueueRunner } from './queue-runner';

/**
 * Races the promise against a timer of 5 ms that yields false. A promise that rejects makes this
 * reject as well.
 */
const settled = async (promise: Promise<unknown>): Promise<boolean> =>
    Promise.race([promise.then(() => true), new Promise<boolean>(resolve => setTimeout(resolve, 5, false))]);

describe('CorePromisedValue', () => {
    it('gives every waiter what its owner decides, once', async () => {
        const value = new CorePromisedValue<number>();
        // Both waiters subscribe before the value is decided; one takes it as it is and the other
        // adds 1, hence 5 and 6.
        const waiters = Promise.all([value, value.then(number => number + 1)]);
        expect([value.value, value.isSettled()]).toEqual([undefined, false]);

        value.resolve(5);
        value.resolve(6);
        value.reject(new Error('Late'));

        expect([value.value, value.isResolved(), value.isSettled()]).toEqual([5, true, true]);
        expect(await waiters).toEqual([5, 6]);
    });

    it('passes a failure on, also to those who ask later', async () => {
        const value = new CorePromisedValue();
        value.reject(new Error('No'));

        expect([value.isResolved(), value.isSettled()]).toEqual([false, true]);
        await expect(value).rejects.toThrow('No');
        await expect(value.finally(() => undefined)).rejects.toThrow('No');
    });
});

describe('CoreCancellablePromise', () => {
    it('stays pending once it is cancelled', async () => {
        const undo = vi.fn();
        let resolve!: (value: string) => void;
        const promise = new CoreCancellablePromise<string>(done => (resolve = done), undo);
        promise.cancel();
        // The promise's own resolver is called after the cancellation and must have no effect.
        resolve('late');

        expect(undo).toHaveBeenCalledOnce();
        expect(await settled(promise)).toBe(false);
    });

    it('can be made resolved', async () => {
        expect(await CoreCancellablePromise.resolve(false)).toBe(false);
        expect(await CoreCancellablePromise.resolve()).toBeUndefined();
    });
});

describe('CoreQueueRunner', () => {
    it.each([1, 2])('runs %i at once, in order, and goes on after a failure', async maxParallel => {
        const runner = new CoreQueueRunner(maxParallel);
        const gates = Array.from({ length: 4 }, () => new CorePromisedValue<number>());
        const started: number[] = [];
        const results = gates.map((gate, index) =>
            runner.run(`job-${index}`, () => {
                started.push(index);

                return gate;
            }),
        );
        // Jobs start during the call to `run` as long as there is room: job 0 alone with a limit
        // of 1, jobs 0 and 1 with a limit of 2.
        expect(started).toHaveLength(maxParallel);

        gates[0].reject(new Error('No'));
        await expect(results[0]).rejects.toThrow('No');
        // The caller hears of the failure slightly before the runner frees the place and starts
        // the next job, so a few microtasks have to pass first.
        await settled(Promise.resolve());
        expect(started).toHaveLength(maxParallel + 1);

        // Gate 0 is already rejected and ignores this. Gates of jobs that still wait are resolved
        // in advance, so those jobs finish as soon as they start.
        gates.forEach((gate, index) => gate.resolve(index));
        expect(await Promise.all(results.slice(1))).toEqual([1, 2, 3]);
        expect(started).toEqual([0, 1, 2, 3]);
    });

    it('runs a job with a known id again only when told to', async () => {
        const runner = new CoreQueueRunner(1);
        // Each run returns how many times the job has been called, so equal results mean a shared
        // run.
        const job = vi.fn(async () => job.mock.calls.length);
        const results = [runner.run('a', job), runner.run('a', job), runner.run('a', job, { allowRepeated: true })];

        // The second call shares the first one's outcome, while the third is queued on its own and
        // makes the second run. Afterwards the id is no longer known to the runner, so the next
        // call runs the job a third time.
        expect(await Promise.all(results)).toEqual([1, 1, 2]);
        expect(await runner.run('a', job)).toBe(3);
    });
});
