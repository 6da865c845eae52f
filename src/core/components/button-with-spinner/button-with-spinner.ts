import { Component, Input } from '@angular/core';
import { BASIC_PARTS } from '@core/components/parts';

/** Shows a spinner in place of a button while the button's action runs. */
@Component({
    selector: 'core-button-with-spinner',
    imports: [BASIC_PARTS],
    template: `
        @if (loading) {
            <div animate.enter="core-appear" animate.leave="core-vanish">
                <ion-spinner [attr.aria-label]="loadingLabel | translate" />
            </div>
        } @else {
            <div animate.enter="core-appear" animate.leave="core-vanish"><ng-content /></div>
        }
    `,
    styles: `
        :host {
            position: relative;
            display: flex;
            align-items: center;
            justify-content: center;
            min-width: var(--core-touch);
            min-height: var(--core-touch);
        }

        /* What goes takes no room from what comes. */
        .core-vanish {
            position: absolute;
        }
    `,
})
export class CoreButtonWithSpinnerComponent {
    @Input() loading = true;

    /** Language key of what the spinner says to a screen reader. */
    @Input() loadingLabel = 'core.loading';
}
