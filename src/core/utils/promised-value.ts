import { CorePromise } from './promise';

/** A promise that its owner settles from outside. It is settled once: what comes later is ignored. */
export class CorePromisedValue<T = unknown> extends CorePromise<T> {
    private state: 'pending' | 'resolved' | 'rejected' = 'pending';
    private resolvedValue?: T;
    private readonly settle: { resolve: (value: T) => void; reject: (error: unknown) => void };

    constructor() {
        let resolve!: (value: T) => void;
        let reject!: (error: unknown) => void;

        super(
            new Promise<T>((resolvePromise, rejectPromise) => {
                resolve = resolvePromise;
                reject = rejectPromise;
            }),
        );
        this.settle = { resolve, reject };
    }

    /** What it resolved with; nothing before, or after a failure. */
    get value(): T | undefined {
        return this.resolvedValue;
    }

    isResolved(): boolean {
        return this.state === 'resolved';
    }

    isSettled(): boolean {
        return this.state !== 'pending';
    }

    resolve(value: T): void {
        if (this.isSettled()) {
            return;
        }

        this.state = 'resolved';
        this.resolvedValue = value;
        this.settle.resolve(value);
    }

    reject(error?: unknown): void {
        if (this.isSettled()) {
            return;
        }

        this.state = 'rejected';
        this.settle.reject(error);
    }
}
