import { CoreLogger } from '@core/singletons/logger';
import { maskSecrets } from './mask-secrets';
import { isCodeMissing } from './missing-code';

const logger = CoreLogger.getInstance('CoreUtilsProvider');

/** `fetch` reports a lost connection as a `TypeError`, with these messages in Chromium, Firefox and Safari. */
const NETWORK_FAILURE = /^(failed to fetch|network ?error|load failed)/i;

/** One job of `executeOrderedPromises`. */
export interface OrderedPromiseItem {
    /** Starts the job. */
    function: () => unknown;

    /** Whether the items after this one wait until it has settled. */
    blocking?: boolean;
}

/** Waits until every promise has settled, then rejects with the first failure in list order, if any. */
export async function allPromises(promises?: readonly unknown[]): Promise<void> {
    const outcomes = await Promise.allSettled(promises ?? []);
    const failure = outcomes.find(outcome => outcome.status === 'rejected');

    if (failure) {
        throw failure.reason;
    }
}

/** Resolves with the fallback when the promise rejects. Programming errors are logged, since nobody else would see them. */
export async function ignoreErrors<T>(promise: T | PromiseLike<T>): Promise<T | undefined>;
export async function ignoreErrors<T, F>(promise: T | PromiseLike<T>, fallback: F): Promise<T | F>;
export async function ignoreErrors<T, F>(promise: T | PromiseLike<T>, fallback?: F): Promise<T | F | undefined> {
    try {
        return await promise;
    } catch (error) {
        if (isProgrammingError(error)) {
            // Only Chromium starts the stack with the message.
            const stack = error.stack?.replace(String(error), '').trim() ?? '';
            logger.error('Ignored a programming error:', maskSecrets(`${error}\n${stack}`));
        }

        return fallback;
    }
}

function isProgrammingError(error: unknown): error is Error {
    if (error instanceof TypeError) {
        return !NETWORK_FAILURE.test(error.message) && !isCodeMissing(error);
    }

    return error instanceof ReferenceError || error instanceof RangeError;
}

export async function promiseWorks(promise: unknown): Promise<boolean> {
    try {
        await promise;

        return true;
    } catch {
        return false;
    }
}

/** Rejects with `{ timeout: true }` when the time in milliseconds runs out; the work behind the promise goes on. */
export function timeoutPromise<T>(promise: T | PromiseLike<T>, time: number): Promise<T> {
    return new Promise((resolve, reject) => {
        const timer = setTimeout(() => reject({ timeout: true }), time);

        Promise.resolve(promise)
            .finally(() => clearTimeout(timer))
            .then(resolve, reject);
    });
}

export function executeOrderedPromises(items: readonly OrderedPromiseItem[]): Promise<void> {
    let dependency: Promise<unknown> = Promise.resolve();

    const promises = items.map(item => {
        const previous = dependency;
        const start = () => startJob(item);
        const promise = previous.then(start, start).then(() => previous);

        if (item.blocking) {
            dependency = promise;
        }

        return promise;
    });

    return allPromises(promises);
}

function startJob(item: OrderedPromiseItem): unknown {
    try {
        return item.function();
    } catch (error) {
        logger.error(error instanceof Error ? error.message : error);

        return undefined;
    }
}

export async function filterEnabledSites<P extends unknown[]>(
    siteIds: string[],
    isEnabledFn: (siteId: string, ...args: P) => boolean | Promise<boolean>,
    checkAll?: boolean,
    ...args: P
): Promise<string[]> {
    const enabledSites: string[] = [];

    await Promise.all(
        (checkAll ? siteIds : siteIds.slice(0, 1)).map(async siteId => {
            const isEnabled = async () => isEnabledFn(siteId, ...args);

            if (await ignoreErrors(isEnabled(), false)) {
                enabledSites.push(siteId);
            }
        }),
    );

    return !checkAll && enabledSites.length ? siteIds : enabledSites;
}
