/*
 * Small helpers around timers: waiting for a time or a condition, and limiting how often a
 * function runs.
 */
import { CoreCancellablePromise } from '@core/utils/cancellable-promise';

export function wait(milliseconds: number): Promise<void> {
    return new Promise(resolve => setTimeout(resolve, milliseconds));
}

/**
 * Lets the timers and promises that are already due run, once for each count.
 */
export async function nextTicks(count: number): Promise<void> {
    for (let i = 0; i < count; i++) {
        await wait(0);
    }
}

export function waitFor(condition: () => boolean, interval: number): CoreCancellablePromise<void> {
    // Checked at once, so a condition that already holds costs no interval.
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

/**
 * Runs the first call and drops those that follow within the duration; they are not made up for
 * later. With 1000, a call at 5000 runs, one at 5999 is dropped and one at 6000 runs.
 */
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

/**
 * Runs once the calls have paused for the delay, with the arguments of the last one.
 */
export function debounce<P extends unknown[]>(fn: (...args: P) => unknown, delay: number): (...args: P) => void {
    let timer: ReturnType<typeof setTimeout> | undefined;

    return (...args) => {
        clearTimeout(timer);
        timer = setTimeout(() => fn(...args), delay);
    };
}
