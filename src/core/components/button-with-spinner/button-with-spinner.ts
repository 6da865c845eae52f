import { Component, Input } from '@angular/core';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe } from '@ngx-translate/core';

/** Shows a spinner in place of a button while the button's action runs. */
@Component({
    selector: 'core-button-with-spinner',
    imports: [IonSpinner, TranslatePipe],
    template: `
        @if (loading) {
            <ion-spinner [attr.aria-label]="loadingLabel | translate" />
        } @else {
            <div class="core-button-content"><ng-content /></div>
        }
    `,
    styles: `
        :host {
            display: flex;
            align-items: center;
            justify-content: center;
            min-width: var(--core-touch);
            min-height: var(--core-touch);
        }

        ion-spinner,
        .core-button-content {
            animation: core-appear var(--core-fast) var(--core-ease);
        }

        @keyframes core-appear {
            from {
                opacity: 0;
            }
        }
    `,
})
export class CoreButtonWithSpinnerComponent {
    @Input() loading = true;

    /** Language key of what the spinner says to a screen reader. */
    @Input() loadingLabel = 'core.loading';
}
