import { Component } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreFaIconDirective } from '@core/directives/fa-icon';
import { CoreUserToursStepComponent } from '../step/step';

/** Tells that a swipe leads to the next item. */
@Component({
    selector: 'core-swipe-navigation-tour',
    imports: [CoreFaIconDirective, CoreUserToursStepComponent, IonIcon, TranslatePipe],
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
