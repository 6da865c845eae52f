import { Directive, ElementRef, inject } from '@angular/core';
import { CoreDirectivesRegistry } from '@core/singletons/directives-registry';
import { CorePromisedValue } from '@core/utils/promised-value';

/** Base of components that hand a result back to whoever opened them. */
@Directive()
export class CoreModalComponent<T = unknown> {
    readonly result = new CorePromisedValue<T>();

    constructor() {
        CoreDirectivesRegistry.register(inject<ElementRef<HTMLElement>>(ElementRef).nativeElement, this);
    }

    /** Ends with a value, or with an error that reaches the opener. */
    async close(result: T | Error): Promise<void> {
        if (result instanceof Error) {
            this.result.reject(result);
        } else {
            this.result.resolve(result);
        }
    }
}
