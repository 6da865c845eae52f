import { Component, Input } from '@angular/core';
import { BASIC_PARTS, LIST_PARTS } from '@core/components/parts';
import { ModalController } from '@core/singletons/ionic';

/** Offers to show what has changed on the site since the page was opened. */
@Component({
    selector: 'core-refresh-button-modal',
    imports: [BASIC_PARTS, LIST_PARTS],
    template: `
        <ion-chip class="clickable fab-chip" color="info" [core-action]="() => closeModal()">
            <ion-icon name="fas-arrows-rotate" aria-hidden="true" />
            <ion-label>{{ 'core.refresh' | translate }}</ion-label>
        </ion-chip>
    `,
    styles: `
        /* It floats above texts, which would show through Ionic's own colour. */
        ion-chip {
            min-height: var(--core-touch);
            padding-inline: var(--core-space-2);
            background: var(--core-info);
            color: var(--core-surface);
            border-radius: var(--core-radius-round);
            box-shadow: var(--core-shadow-2);
        }

        ion-icon {
            color: inherit;
        }
    `,
})
export class CoreRefreshButtonModalComponent {
    /** Runs when the user takes the offer, and not when the modal closes by itself. */
    @Input() refresh?: () => void;

    async closeModal(): Promise<void> {
        await ModalController.dismiss();
        this.refresh?.();
    }
}
