import { concatMap, mergeMap, Observable, type OperatorFunction } from 'rxjs';
import { nextTick } from '@core/utils/timing';
import { ReadingStrategy } from './types';

/**
 * Goes on from each answer of a stream with requests that depend on it.
 *
 * With `STALE_WHILE_REVALIDATE` a stored answer with an update coming leads to requests that take stored data at once, and
 * the update to requests that ask again.
 *
 * @param callback Gets the answer, and the strategy for the further requests.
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
                        // By then a stream with a single answer has ended.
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
            // One after the other: what belongs to the stored answer must not come last.
        }).pipe(concatMap(([answer, strategy]) => callback(answer, strategy)));
}
