import { concatMap, mergeMap, Observable, type OperatorFunction } from 'rxjs';
import { nextTick } from '@core/utils/timing';
import { ReadingStrategy } from './types';

/**
 * Maps each response of a stream to the requests that depend on it.
 *
 * With `STALE_WHILE_REVALIDATE`, a stream may emit a cached response and then the site's. The requests for the first
 * use `PREFER_CACHE`, so that the page shows at once; those for the second use the default strategy.
 *
 * @param callback Receives the response and the strategy for the dependent requests.
 */
export function chainRequests<Answer, Result>(
    readingStrategy: ReadingStrategy | undefined,
    callback: (answer: Answer, readingStrategy?: ReadingStrategy) => Observable<Result>,
): OperatorFunction<Answer, Result> {
    const { STALE_WHILE_REVALIDATE, PREFER_CACHE } = ReadingStrategy;

    if (readingStrategy !== STALE_WHILE_REVALIDATE) {
        return mergeMap(answer => callback(answer, readingStrategy));
    }

    return source =>
        new Observable<[Answer, ReadingStrategy?]>(subscriber => {
            let firstIsKnown: Promise<void> | undefined;
            let isCompleted = false;

            return source.subscribe({
                next: async answer => {
                    if (firstIsKnown) {
                        await firstIsKnown;
                        subscriber.next([answer]);
                    } else {
                        // After one tick, a stream with a single response has completed.
                        firstIsKnown = nextTick();
                        await firstIsKnown;
                        subscriber.next([answer, isCompleted ? STALE_WHILE_REVALIDATE : PREFER_CACHE]);
                    }
                },
                error: error => subscriber.error(error),
                complete: async () => {
                    isCompleted = true;
                    await nextTick();
                    subscriber.complete();
                },
            });
            // In order, so that results for the cached response never arrive last.
        }).pipe(concatMap(([answer, strategy]) => callback(answer, strategy)));
}
