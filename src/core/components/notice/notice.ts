import { Component, Input } from '@angular/core';
import { BASIC_PARTS, LIST_PARTS } from '@core/components/parts';

/** Says something about the page around it, such as why nobody can answer any more. */
@Component({
    selector: 'core-notice',
    imports: [BASIC_PARTS, LIST_PARTS],
    template: `
        <ion-card [class]="'core-' + kind + '-card'">
            <ion-item>
                <ion-icon slot="start" [name]="icon" aria-hidden="true" />
                <ion-label class="ion-text-wrap"><ng-content /></ion-label>
            </ion-item>
        </ion-card>
    `,
    styleUrl: './notice.scss',
})
export class CoreNoticeComponent {
    @Input() kind: 'info' | 'warning' = 'info';
    @Input() icon = 'fas-circle-info';
}
