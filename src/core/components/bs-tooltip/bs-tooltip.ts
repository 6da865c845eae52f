import { Component, Input } from '@angular/core';
import { LIST_PARTS } from '@core/components/parts';

/** What a text's tooltip says when it is tapped. */
@Component({
    selector: 'core-bs-tooltip',
    imports: [LIST_PARTS],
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
