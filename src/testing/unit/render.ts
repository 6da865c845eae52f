import {
    ApplicationRef,
    type ComponentRef,
    createComponent,
    EnvironmentInjector,
    NgZone,
    type Type,
} from '@angular/core';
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

/** Shows a page as tall as a phone's, in which a long list scrolls. */
export function renderPage<T>(app: TestApp, component: Type<T>): ComponentRef<T> {
    const page = app.injector.get(NgZone).run(() => render(app, component));
    const element: HTMLElement = page.location.nativeElement;
    Object.assign(element.style, { position: 'relative', display: 'flex', flexDirection: 'column', height: '600px' });

    return page;
}

/** The elements that a screen reader calls so, alone or with what it is about: "Delete: notes.txt". Ionic's buttons keep it inside. */
export function findByLabel(root: HTMLElement, label: string): HTMLElement[] {
    return [...root.querySelectorAll<HTMLElement>('*')].filter(element => {
        const name = (element.shadowRoot?.querySelector('button') ?? element).getAttribute('aria-label');

        return name === label || name?.startsWith(`${label}: `);
    });
}
