import type { Observable } from 'rxjs';

/** What can be subscribed to: streams, and the outputs of components. */
export interface Subscribable<T> {
    subscribe: Observable<T>['subscribe'];
}

export class CoreSubscriptions {
    /** Listens for the first thing that happens: a value, an error or the end. Gives a function that stops listening. */
    static once<T>(
        subscribable: Subscribable<T>,
        onSuccess: (value: T) => unknown,
        onError?: (error: unknown) => unknown,
        onComplete?: () => unknown,
    ): () => void {
        let done = false;
        const finishWith = (callback: () => unknown): void => {
            if (done) {
                return;
            }

            done = true;
            // What comes while it subscribes arrives before there is a subscription to end.
            setTimeout(() => subscription.unsubscribe());
            callback();
        };

        const subscription = subscribable.subscribe({
            next: value => finishWith(() => onSuccess(value)),
            error: error => finishWith(() => onError?.(error)),
            complete: () => finishWith(() => onComplete?.()),
        });

        return () => subscription.unsubscribe();
    }
}
