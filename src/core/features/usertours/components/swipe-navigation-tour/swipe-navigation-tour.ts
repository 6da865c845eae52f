import { Component } from '@angular/core';
import { BASIC_PARTS } from '@core/components/parts';
import { CoreUserToursStepComponent } from '../step/step';

/** Tells that a swipe leads to the next item. */
@Component({
    selector: 'core-swipe-navigation-tour',
    imports: [BASIC_PARTS, CoreUserToursStepComponent],
    template: `
        <ion-icon name="orvela-swipe-navigation" aria-hidden="true" />
        <core-user-tours-step>{{ 'core.swipenavigationtourdescription' | translate }}</core-user-tours-step>
    `,
    styles: `
        :host {
            display: block;
            text-align: center;
        }

        ion-icon {
            display: block;
            margin: var(--core-space-1) auto var(--core-space-2);
            color: var(--core-accent);
            font-size: 40px;
        }
    `,
})
export class CoreSwipeNavigationTourComponent {}
