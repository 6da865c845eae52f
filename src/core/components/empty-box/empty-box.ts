import { booleanAttribute, Component, Input } from '@angular/core';
import { BASIC_PARTS } from '@core/components/parts';

/**
 * Says that there is nothing to show, with an icon or a picture above the message. What lies behind the box takes the taps,
 * except for those on buttons. Other things in it take them when the element has the class "core-empty-box-clickable".
 */
@Component({
    selector: 'core-empty-box',
    imports: [BASIC_PARTS],
    template: `
        @if (icon) {
            <ion-icon [name]="icon" [class.icon-flip-rtl]="flipIconRtl" aria-hidden="true" />
        } @else if (image) {
            <img [src]="image" alt="" role="presentation" />
        }
        @if (message) {
            <p>{{ message }}</p>
        }
        <ng-content />
    `,
    styleUrl: './empty-box.scss',
})
export class CoreEmptyBoxComponent {
    @Input() message = '';
    @Input() icon?: string;
    @Input() image?: string;
    @Input({ transform: booleanAttribute }) flipIconRtl = false;

    /** Has no effect any more; site plug-ins still give it. */
    @Input({ transform: booleanAttribute }) inline = false;
}
