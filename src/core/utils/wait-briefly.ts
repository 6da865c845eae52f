import { CoreNetworkError } from '@core/classes/errors/networkerror';
import { NgZone } from '@core/singletons/angular';

/** On a dead network work takes half a minute to come back. Milliseconds. */
const PATIENCE = 3_000;
const LITTLE_PATIENCE = 500;

/**
 * Lets a screen wait for something that may take long, such as stored work on its way to the site. After some seconds, or
 * sooner when the site is known to be silent, it resolves with nothing. What comes late is dropped, also a failure.
 */
export function waitBriefly<T>(promise: Promise<T>, site?: { isSilent(): boolean }): Promise<T | undefined> {
    return new Promise((resolve, reject) => {
        const timer = setTimeout(() => resolve(undefined), site?.isSilent() ? LITTLE_PATIENCE : PATIENCE);

        promise.finally(() => clearTimeout(timer)).then(resolve, reject);
    });
}

/**
 * Lets somebody wait who has an older copy of what is being read: as long as it takes, unless the site has stopped answering.
 * Then it rejects, and what comes late is dropped.
 */
export async function waitWhileThere<T>(promise: Promise<T>, site?: { isSilent(): boolean }): Promise<T> {
    let timer: ReturnType<typeof setInterval> | undefined;
    const silence = new Promise<never>((_, reject) => {
        timer = NgZone.runOutsideAngular(() =>
            setInterval(() => site?.isSilent() && reject(new CoreNetworkError()), LITTLE_PATIENCE),
        );
    });

    try {
        return await Promise.race([promise, silence]);
    } finally {
        clearInterval(timer);
    }
}
