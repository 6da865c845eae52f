/** Something on an element that takes a while: a spinner, a text that is being formatted. */
export interface AsyncDirective {
    /** Resolves when it has finished. Without it, it is ready at once. */
    ready?(): Promise<unknown>;
}

type DirectiveClass<T> = abstract new (...args: never[]) => T;

/** Finds the components and directives of an element. */
export class CoreDirectivesRegistry {
    private static readonly instances = new WeakMap<Element, object[]>();

    static register(element: Element, instance: object): void {
        const others = (CoreDirectivesRegistry.instances.get(element) ?? []).filter(
            other => other.constructor !== instance.constructor,
        );

        CoreDirectivesRegistry.instances.set(element, [...others, instance]);
    }

    static resolve<T>(element: Element | null | undefined, directiveClass: DirectiveClass<T>): T | null {
        const instances = (element && CoreDirectivesRegistry.instances.get(element)) || [];

        return instances.find((instance): instance is T & object => instance instanceof directiveClass) ?? null;
    }

    /** Like `resolve`, for an instance that must be there. */
    static require<T>(element: Element, directiveClass: DirectiveClass<T>): T {
        const instance = CoreDirectivesRegistry.resolve(element, directiveClass);
        if (!instance) {
            throw new Error(`The element ${element.tagName} has no such directive`);
        }

        return instance;
    }

    static async waitDirectiveReady<T extends AsyncDirective>(
        element: Element,
        directiveClass: DirectiveClass<T>,
    ): Promise<void> {
        await CoreDirectivesRegistry.resolve(element, directiveClass)?.ready?.();
    }

    /** Waits for those on the elements that match now; those that come meanwhile need another call. */
    static async waitDirectivesReady<T extends AsyncDirective>(
        root: Element,
        selector: string,
        directiveClass?: DirectiveClass<T>,
    ): Promise<void> {
        const directives = [...root.querySelectorAll(selector)].flatMap<AsyncDirective>(
            element =>
                CoreDirectivesRegistry.instances
                    .get(element)
                    ?.filter(instance => !directiveClass || instance instanceof directiveClass) ?? [],
        );

        await Promise.all(directives.map(async directive => directive.ready?.()));
    }
}
