import { Component, Input } from '@angular/core';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { BASIC_PARTS } from '@core/components/parts';

/** Stands in place of what couldn't be loaded, with a way to try again. */
@Component({
    selector: 'core-load-error',
    imports: [BASIC_PARTS, CoreEmptyBoxComponent],
    template: `
        <core-empty-box
            class="core-empty-box-clickable"
            icon="fas-cloud"
            [message]="message || ('core.errorloadingcontent' | translate)"
        >
            <ion-button fill="outline" [core-action]="retry">{{ 'core.tryagain' | translate }}</ion-button>
        </core-empty-box>
    `,
})
export class CoreLoadErrorComponent {
    /** The reason, if it is known. */
    @Input() message = '';

    /** Loads it again. */
    @Input({ required: true }) retry!: () => unknown;
}
