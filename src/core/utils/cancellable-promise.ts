import { CorePromise } from './promise';

/** A promise that can be given up: once cancelled it stays pending for ever, unless it was settled before. */
export class CoreCancellablePromise<T = unknown> extends CorePromise<T> {
    private readonly giveUp: () => void;

    /** @param cancelPromise Undoes what the executor set up. */
    constructor(
        executor: (resolve: (value: T | PromiseLike<T>) => void, reject: (reason?: unknown) => void) => void,
        cancelPromise: () => void,
    ) {
        let cancelled = false;

        super(
            new Promise<T>((resolve, reject) => {
                executor(
                    value => !cancelled && resolve(value),
                    reason => !cancelled && reject(reason),
                );
            }),
        );

        this.giveUp = () => {
            cancelled = true;
            cancelPromise();
        };
    }

    static resolve(): CoreCancellablePromise<void>;
    static resolve<T>(value: T): CoreCancellablePromise<T>;
    static resolve<T>(value?: T): CoreCancellablePromise<T | undefined> {
        return new CoreCancellablePromise<T | undefined>(
            resolve => resolve(value),
            () => undefined,
        );
    }

    cancel(): void {
        this.giveUp();
    }
}
