import type { FormControl } from '@angular/forms';
import {
    BehaviorSubject,
    catchError,
    concat,
    defer,
    EMPTY,
    from,
    mergeMap,
    Observable,
    of,
    type OperatorFunction,
} from 'rxjs';
import { CoreError } from '../classes/errors/error';
import { CoreSubscriptions } from '../singletons/subscriptions';

/**
 * Resolves with the first value, without waiting for the end of the stream.
 *
 * @public
 */
export function firstValueFrom<T>(observable: Observable<T>): Promise<T> {
    return new Promise((resolve, reject) => {
        CoreSubscriptions.once(observable, resolve, reject, () => {
            if (observable instanceof BehaviorSubject) {
                resolve(observable.getValue());

                return;
            }

            reject(new CoreError("Couldn't get first value from observable because it's already completed"));
        });
    });
}

/**
 * Makes a stream of one that comes later. The function is called at once, and once for all subscribers.
 *
 * @public
 */
export function asyncObservable<T>(createObservable: () => Promise<Observable<T>>): Observable<T> {
    const promise = createObservable();
    // Those who subscribe get the error.
    promise.catch(() => undefined);

    return defer(() => from(promise)).pipe(mergeMap(observable => observable));
}

/**
 * Turns a stream of promises into one of their values, in the order in which they settle.
 *
 * @public
 */
export function resolved<T>(): OperatorFunction<Promise<T>, T> {
    return mergeMap(promise => promise);
}

/**
 * Emits the fallback in place of an error.
 *
 * @public
 */
export function ignoreErrors<T, Fallback>(observable: Observable<T>, fallback: Fallback): Observable<T | Fallback>;
export function ignoreErrors<T>(observable: Observable<T>): Observable<T | undefined>;
export function ignoreErrors<T, Fallback>(
    observable: Observable<T>,
    fallback?: Fallback,
): Observable<T | Fallback | undefined> {
    return observable.pipe(catchError(() => of(fallback)));
}

/**
 * The value of a form control now, and whenever it changes.
 *
 * @public
 */
export function formControlValue<T>(control: FormControl<T>): Observable<T> {
    return concat(
        defer(() => of(control.value)),
        control.valueChanges,
    );
}

/** Combines streams value by value. A stream that has ended goes on with its last value. */
export function zipIncludingComplete<T extends unknown[]>(
    ...observables: { [Index in keyof T]: Observable<T[Index]> }
): Observable<T> {
    if (!observables.length) {
        return EMPTY;
    }

    return new Observable<T>(subscriber => {
        const inputs = observables.map(() => ({ values: [] as unknown[], completed: false }));
        let position = 0;

        const emitReady = (): void => {
            const longest = Math.max(...inputs.map(({ values }) => values.length));

            while (
                position < longest &&
                inputs.every(({ values, completed }) => completed || position < values.length)
            ) {
                const index = position++;
                subscriber.next(inputs.map(({ values }) => values[Math.min(index, values.length - 1)]) as T);
            }
        };

        observables.forEach((observable, index) =>
            subscriber.add(
                observable.subscribe({
                    next: value => {
                        inputs[index].values.push(value);
                        emitReady();
                    },
                    error: error => subscriber.error(error),
                    complete: () => {
                        inputs[index].completed = true;
                        emitReady();
                        if (inputs.every(({ completed }) => completed)) {
                            subscriber.complete();
                        }
                    },
                }),
            ),
        );
    });
}
