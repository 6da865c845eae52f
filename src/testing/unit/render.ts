import { ApplicationRef, type ComponentRef, createComponent, EnvironmentInjector, type Type } from '@angular/core';
import type { TestApp } from './app';

/**
 * Shows a component in the page, until its `destroy`. From then on the app draws it anew whenever something happens.
 *
 * @param members What the instance has before it is drawn for the first time.
 */
export function render<T>(app: TestApp, component: Type<T>, members: Partial<T> = {}): ComponentRef<T> {
    const hostElement = document.body.appendChild(document.createElement('div'));
    const ref = createComponent(component, { hostElement, environmentInjector: app.injector.get(EnvironmentInjector) });

    Object.assign(ref.instance as object, members);
    ref.onDestroy(() => hostElement.remove());
    app.injector.get(ApplicationRef).attachView(ref.hostView);
    ref.changeDetectorRef.detectChanges();

    return ref;
}

/** The elements that a screen reader calls so, alone or with what it is about: "Delete: notes.txt". The kit's buttons keep it inside. */
export function findByLabel(root: HTMLElement, label: string): HTMLElement[] {
    return [...root.querySelectorAll<HTMLElement>('*')].filter(element => {
        const name = (element.shadowRoot?.querySelector('button') ?? element).getAttribute('aria-label');

        return name === label || name?.startsWith(`${label}: `);
    });
}
