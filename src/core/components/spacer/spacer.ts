import { Component } from '@angular/core';

/** A thin line between two parts of a page. */
@Component({
    selector: 'core-spacer',
    template: '',
    styles: `
        :host {
            --spacer-vertical: var(--core-space-1);
            --spacer-horizontal: 0;
            --spacer-color: var(--core-line);

            display: block;
            margin: var(--spacer-vertical) var(--spacer-horizontal);
            border-bottom: 1px solid var(--spacer-color);
        }
    `,
})
export class CoreSpacerComponent {}
