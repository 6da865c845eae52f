import { ApplicationInitStatus, inject, Injectable, Injector } from '@angular/core';
import { setSingletonsInjector } from '../singletons/singletons';

/** Runs the start-up initializers, and tells when they have finished. */
@Injectable({ providedIn: 'root' })
export class CoreApplicationInitStatus extends ApplicationInitStatus {
    constructor() {
        // The initializers, which the framework's class asks for, use the facades.
        setSingletonsInjector(inject(Injector));

        super();
    }

    /** Calls back once the app has started; never, if it can't. */
    whenDone(callback: () => unknown): void {
        this.donePromise.then(callback, () => undefined);
    }
}
