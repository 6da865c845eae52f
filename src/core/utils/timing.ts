import { CoreCancellablePromise } from '@core/utils/cancellable-promise';

export function wait(milliseconds: number): Promise<void> {
    return new Promise(resolve => setTimeout(resolve, milliseconds));
}

/** The turn that is waited for, and the function that has planned it: tests replace it with one of their own. */
let nextTurn: { promise: Promise<void>; plannedBy: typeof setTimeout } | undefined;

/**
 * Resolves on a later turn of the event loop, when pending promise continuations and rendering are done. All who wait go on in
 * the same turn: after each one, the whole page is looked at for changes.
 */
export function nextTick(): Promise<void> {
    if (nextTurn?.plannedBy !== setTimeout) {
        const promise = new Promise<void>(resolve => {
            setTimeout(() => {
                nextTurn = undefined;
                resolve();
            });
        });
        nextTurn = { promise, plannedBy: setTimeout };
    }

    return nextTurn.promise;
}

export async function nextTicks(count: number): Promise<void> {
    for (let i = 0; i < count; i++) {
        await wait(0);
    }
}

export function waitFor(condition: () => boolean, interval = 50): CoreCancellablePromise<void> {
    if (condition()) {
        return CoreCancellablePromise.resolve();
    }

    let timer: ReturnType<typeof setInterval>;

    return new CoreCancellablePromise<void>(
        resolve => {
            timer = setInterval(() => {
                if (condition()) {
                    clearInterval(timer);
                    resolve();
                }
            }, interval);
        },
        () => clearInterval(timer),
    );
}

/** Runs the first call at once and drops those of the next milliseconds. */
export function throttle<P extends unknown[]>(fn: (...args: P) => unknown, duration: number): (...args: P) => void {
    let waitingUntil = 0;

    return (...args) => {
        const now = performance.now();

        if (now >= waitingUntil) {
            waitingUntil = now + duration;
            fn(...args);
        }
    };
}

/** Runs the last call of a burst, once that many milliseconds have passed without another. */
export function debounce<P extends unknown[]>(fn: (...args: P) => unknown, delay: number): (...args: P) => void {
    let timer: ReturnType<typeof setTimeout> | undefined;

    return (...args) => {
        clearTimeout(timer);
        timer = setTimeout(() => fn(...args), delay);
    };
}
