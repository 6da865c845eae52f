/** On a dead network work takes half a minute to come back. Milliseconds. */
const PATIENCE = 3_000;

/** Who has just waited in vain waits less the next time, for a while. */
const LITTLE_PATIENCE = 500;
const MEMORY = 60_000;

let lastTimeout = -Infinity;

/**
 * Lets a screen wait for something that may take long, such as stored work on its way to the site. After some seconds it
 * resolves with nothing; `onLate` gets the value when it comes. A late failure is dropped.
 */
export function waitBriefly<T>(promise: Promise<T>, onLate?: (value: T) => void): Promise<T | undefined> {
    const patience = performance.now() - lastTimeout < MEMORY ? LITTLE_PATIENCE : PATIENCE;

    return new Promise((resolve, reject) => {
        let isLate = false;
        const timer = setTimeout(() => {
            isLate = true;
            lastTimeout = performance.now();
            resolve(undefined);
        }, patience);

        promise
            .finally(() => clearTimeout(timer))
            .then(value => {
                if (isLate) {
                    lastTimeout = -Infinity;
                    onLate?.(value);
                } else {
                    resolve(value);
                }
            }, reject);
    });
}
