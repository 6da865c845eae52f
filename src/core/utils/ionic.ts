import { APP_INITIALIZER, type EnvironmentProviders, makeEnvironmentProviders } from '@angular/core';
import { AngularDelegate, ConfigToken, provideComponentInputBinding } from '@ionic/angular/common';
import { initialize, type IonicConfig } from '@ionic/core/components';

/**
 * Does what Ionic's own `provideIonicAngular` does, without loading modals and popovers: `core/singletons/ionic` does
 * that when the first one opens.
 */
export function provideIonic(config: IonicConfig): EnvironmentProviders {
    return makeEnvironmentProviders([
        { provide: ConfigToken, useValue: config },
        {
            provide: APP_INITIALIZER,
            multi: true,
            useValue: () => {
                document.documentElement.classList.add('ion-ce');
                initialize(config);
                followReducedMotion();
                describeOverlays();
            },
        },
        provideComponentInputBinding(),
        AngularDelegate,
    ]);
}

/** Where buttons for the way back lead when no page was open before theirs. They read it when they are made. */
export function setBackButtonPath(path: string | undefined): void {
    changeConfig('backButtonDefaultHref', path);
}

function changeConfig(name: keyof IonicConfig, value: unknown): void {
    (window as { Ionic?: { config: Map<keyof IonicConfig, unknown> } }).Ionic?.config.set(name, value);
}

/** Some people get sick from movement: pages, dialogs, menus and notices are there at once when the device says so. */
function followReducedMotion(): void {
    const isReduced = matchMedia('(prefers-reduced-motion: reduce)');
    const follow = (): void => changeConfig('animated', !isReduced.matches);

    follow();
    isReduced.addEventListener('change', follow);
}

/** Tells screen readers of overlays what Ionic doesn't. */
function describeOverlays(): void {
    const describe = ({ target }: Event): void => {
        const overlay = target as HTMLElement;

        // The choices of a select are called a list, but they are radio buttons: it would be one without items.
        overlay.querySelector(':is(ion-select-popover, ion-select-modal) ion-list')?.setAttribute('role', 'none');

        // The arrow keys work from the first moment.
        const choices = [...overlay.querySelectorAll<HTMLElement>('ion-select-popover ion-radio')];
        (choices.find(({ classList }) => classList.contains('radio-checked')) ?? choices[0])?.focus();

        const dialog = overlay.shadowRoot?.querySelector('[role=dialog]:not([aria-label])');
        const title = overlay.querySelector('h1, ion-title')?.textContent.trim();
        if (title) {
            dialog?.setAttribute('aria-label', title);
        }
    };

    document.addEventListener('ionPopoverDidPresent', describe);
    document.addEventListener('ionModalDidPresent', describe);
}
