import { Component } from '@angular/core';

/** A thin line between two parts of a page. */
@Component({
    selector: 'core-spacer',
    template: '',
    styles: `
        :host {
            display: block;
            margin: var(--spacer-vertical, var(--core-space-1)) var(--spacer-horizontal, 0);
            border-bottom: 1px solid var(--spacer-color, var(--core-line));
        }
    `,
})
export class CoreSpacerComponent {}
