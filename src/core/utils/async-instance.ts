import { CorePromisedValue } from './promised-value';

type Members<Instance> = {
    // What gives a promise already keeps its type parameters.
    [Name in keyof Instance]: Instance[Name] extends (...args: never[]) => Promise<unknown>
        ? Instance[Name]
        : Instance[Name] extends (...args: infer Args) => infer Result
          ? (...args: Args) => Promise<Result>
          : never;
};

/** An object whose method calls wait until the real object exists. */
export type AsyncInstance<Instance extends object> = Members<Instance> & {
    /** The real object, if it exists already. */
    readonly instance?: Instance;
    getInstance(): Promise<Instance>;
    setInstance(instance: Instance): void;
    /** Forgets the object: calls made from now on wait for the next one. */
    resetInstance(): void;
    /** Sets how to make the object when it is needed first. */
    setLazyConstructor(lazyConstructor: () => Instance | Promise<Instance>): void;
};

class InstanceHolder<Instance extends object> {
    current?: Instance;
    private next = new CorePromisedValue<Instance>();
    private awaited = false;
    private constructing = false;

    constructor(private lazyConstructor?: () => Instance | Promise<Instance>) {}

    async getInstance(): Promise<Instance> {
        if (this.current) {
            return this.current;
        }

        const { next } = this;
        this.awaited = true;
        void this.construct();

        return next;
    }

    setInstance(instance: Instance): void {
        this.current = instance;
        this.awaited = false;
        this.next.resolve(instance);
    }

    resetInstance(): void {
        if (this.current) {
            this.current = undefined;
            this.next = new CorePromisedValue();
        }
    }

    setLazyConstructor(lazyConstructor: () => Instance | Promise<Instance>): void {
        this.lazyConstructor = lazyConstructor;
        if (this.awaited) {
            void this.construct();
        }
    }

    /** A failure reaches those who wait now; the next call tries again. */
    private async construct(): Promise<void> {
        if (!this.lazyConstructor || this.constructing) {
            return;
        }

        this.constructing = true;
        try {
            const instance = await this.lazyConstructor();
            if (!this.current) {
                this.setInstance(instance);
            }
        } catch (error) {
            if (!this.current) {
                const { next } = this;
                this.next = new CorePromisedValue();
                this.awaited = false;
                next.reject(error);
            }
        } finally {
            this.constructing = false;
        }
    }
}

/**
 * Makes an object that can be handed out, and called, before the real one exists.
 *
 * @param lazyConstructor Makes the real object when it is needed first. Without it calls wait for `setInstance`.
 */
export function asyncInstance<Instance extends object>(
    lazyConstructor?: () => Instance | Promise<Instance>,
): AsyncInstance<Instance> {
    const holder = new InstanceHolder<Instance>(lazyConstructor);
    const own: Record<PropertyKey, unknown> = {
        getInstance: () => holder.getInstance(),
        setInstance: (instance: Instance) => holder.setInstance(instance),
        resetInstance: () => holder.resetInstance(),
        setLazyConstructor: (constructor: () => Instance | Promise<Instance>) => holder.setLazyConstructor(constructor),
        // Promises ask for it: the object itself isn't one.
        then: undefined,
    };

    return new Proxy(own, {
        get: (_, member) => {
            if (member === 'instance') {
                return holder.current;
            }
            if (member in own || typeof member === 'symbol') {
                return own[member];
            }

            return async (...args: unknown[]) => {
                const instance = await holder.getInstance();
                const method = Reflect.get(instance, member) as (...args: unknown[]) => unknown;

                return method.apply(instance, args);
            };
        },
    }) as unknown as AsyncInstance<Instance>;
}
