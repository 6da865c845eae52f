import { APP_INITIALIZER, type EnvironmentProviders, makeEnvironmentProviders } from '@angular/core';
import { AngularDelegate, ConfigToken, provideComponentInputBinding } from '@ionic/angular/common';
import { initialize, type IonicConfig } from '@ionic/core/components';

/**
 * Does what the screen kit's own `provideIonicAngular` does, without loading modals and popovers: `core/singletons/ionic` does
 * that when the first one opens.
 */
export function provideScreenKit(config: IonicConfig): EnvironmentProviders {
    return makeEnvironmentProviders([
        { provide: ConfigToken, useValue: config },
        {
            provide: APP_INITIALIZER,
            multi: true,
            useValue: () => {
                document.documentElement.classList.add('ion-ce');
                initialize(config);
                nameChoicesRight();
            },
        },
        provideComponentInputBinding(),
        AngularDelegate,
    ]);
}

/** Where buttons for the way back lead when no page was open before theirs. They read it when they are made. */
export function setBackButtonPath(path: string | undefined): void {
    (window as { Ionic?: { config: Map<keyof IonicConfig, unknown> } }).Ionic?.config.set(
        'backButtonDefaultHref',
        path,
    );
}

/** The kit calls the choices of a select a list, but they are radio buttons: screen readers would find a list without items. */
function nameChoicesRight(): void {
    for (const event of ['ionPopoverDidPresent', 'ionModalDidPresent']) {
        document.addEventListener(event, ({ target }) =>
            (target as Element)
                .querySelector(':is(ion-select-popover, ion-select-modal) ion-list')
                ?.setAttribute('role', 'none'),
        );
    }
}
