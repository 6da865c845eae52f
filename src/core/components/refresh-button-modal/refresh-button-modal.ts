import { Component, Input } from '@angular/core';
import { IonChip } from '@ionic/angular/ion-chip';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonLabel } from '@ionic/angular/ion-label';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreAriaButtonClickDirective } from '@core/directives/aria-button';
import { CoreFaIconDirective } from '@core/directives/fa-icon';
import { ModalController } from '@core/singletons/ionic';

/** Offers to show what has changed on the site since the page was opened. */
@Component({
    selector: 'core-refresh-button-modal',
    imports: [CoreAriaButtonClickDirective, CoreFaIconDirective, IonChip, IonIcon, IonLabel, TranslatePipe],
    template: `
        <ion-chip class="clickable fab-chip" color="info" (ariaButtonClick)="closeModal()">
            <ion-icon name="fas-arrows-rotate" aria-hidden="true" />
            <ion-label>{{ 'core.refresh' | translate }}</ion-label>
        </ion-chip>
    `,
    styles: `
        /* It floats above texts, which would show through the kit's own colour. */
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
