import { Component, Input } from '@angular/core';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';

/** What a text's tooltip says when it is tapped. */
@Component({
    selector: 'core-bs-tooltip',
    imports: [IonItem, IonLabel],
    template: `
        <ion-item class="ion-text-wrap" lines="none">
            <ion-label>
                @if (html) {
                    <p [innerHTML]="content"></p>
                } @else {
                    <p>{{ content }}</p>
                }
            </ion-label>
        </ion-item>
    `,
})
export class CoreBSTooltipComponent {
    @Input() content = '';
    @Input() html?: boolean;
}
