/** Base for the app's own promise-like classes. */
export class CorePromise<T = unknown> implements Promise<T> {
    /**
     * The `Promise` interface demands this member; it makes `Object.prototype.toString` answer
     * `[object Promise]`.
     */
    readonly [Symbol.toStringTag] = 'Promise';

    constructor(protected readonly nativePromise: Promise<T>) {}

    then<TResult1 = T, TResult2 = never>(
        onFulfilled?: ((value: T) => TResult1 | PromiseLike<TResult1>) | null,
        onRejected?: ((reason: unknown) => TResult2 | PromiseLike<TResult2>) | null,
    ): Promise<TResult1 | TResult2> {
        // Chaining hands out the native promise's result, not another instance of this class, so
        // members that a subclass adds are not available after `then`, `catch` or `finally`.
        return this.nativePromise.then(onFulfilled, onRejected);
    }

    catch<TResult = never>(
        onRejected?: ((reason: unknown) => TResult | PromiseLike<TResult>) | null,
    ): Promise<T | TResult> {
        return this.nativePromise.catch(onRejected);
    }

    finally(onFinally?: (() => void) | null): Promise<T> {
        return this.nativePromise.finally(onFinally);
    }
}
