import { Component, Input } from '@angular/core';
import { BASIC_PARTS } from '@core/components/parts';
import { CoreUserTours } from '../../services/user-tours';

/** The words of a tour and the button that closes it. */
@Component({
    selector: 'core-user-tours-step',
    imports: [BASIC_PARTS],
    template: `
        @if (heading) {
            <h2>{{ heading }}</h2>
        }
        <p><ng-content /></p>
        <ion-button expand="block" fill="outline" [core-action]="() => dismiss()">
            {{ 'core.endonesteptour' | translate }}
        </ion-button>
    `,
    styles: `
        h2 {
            margin: 0 0 var(--core-space-half);
            font-size: var(--core-text-lg);
            font-weight: var(--core-weight-bold);
        }

        p {
            margin: 0 0 var(--core-space-2);
            color: var(--core-text-soft);
        }

        ion-button {
            margin: 0;
        }
    `,
})
export class CoreUserToursStepComponent {
    @Input() heading = '';

    dismiss(): Promise<void> {
        return CoreUserTours.dismiss();
    }
}
