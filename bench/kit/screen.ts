/*
 * Shows a single component on the page without a route, and waits for frames. The component gets
 * the application's own injector and is attached to its change detection, so it updates as it
 * would on a screen. Whoever shows one has to call `remove` afterwards, since nothing else takes
 * it away.
 */
import { ApplicationRef, createComponent, EnvironmentInjector, type Type } from '@angular/core';
import { NgZone } from '@core/singletons/angular';
import { makeSingleton } from '@core/singletons/singletons';

const app = makeSingleton(ApplicationRef);
const injector = makeSingleton(EnvironmentInjector);

/** Shows a component, which has the page for itself, until it is removed. */
export function show<T>(component: Type<T>, inputs: Partial<T> = {}): { element: HTMLElement; remove(): void } {
    const element = document.body.appendChild(document.createElement('div'));
    const shown = NgZone.run(() => {
        const created = createComponent(component, {
            hostElement: element,
            environmentInjector: injector.instance,
        });
        // Set before the view is attached, so that the first change detection, and with it
        // `ngOnInit`, already has the inputs.
        Object.entries(inputs).forEach(([name, value]) => created.setInput(name, value));
        app.attachView(created.hostView);

        return created;
    });

    return {
        element,
        // Uses no `this`, so callers may take it out of the object and call it alone.
        remove() {
            shown.destroy();
            element.remove();
        },
    };
}

export function nextFrame(): Promise<number> {
    // Resolves with the frame's timestamp, which `requestAnimationFrame` passes on; the difference
    // of two is the length of a frame.
    return new Promise(requestAnimationFrame);
}
