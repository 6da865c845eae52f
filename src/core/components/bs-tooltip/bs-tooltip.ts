/*
 * Shows one text in a list item, either through core-format-text or as plain characters.
 */
import { Component, Input } from '@angular/core';
import { LIST_PARTS } from '@core/components/parts';
import { CoreFormatTextDirective } from '@core/directives/format-text';

/** What a text's tooltip says when it is tapped. */
@Component({
    selector: 'core-bs-tooltip',
    imports: [CoreFormatTextDirective, LIST_PARTS],
    template: `
        <ion-item class="ion-text-wrap" lines="none">
            <ion-label>
                @if (html) {
                    <core-format-text kind="notice" [text]="content" />
                } @else {
                    <p>{{ content }}</p>
                }
            </ion-label>
        </ion-item>
    `,
})
export class CoreBSTooltipComponent {
    @Input() content = '';
    /**
     * Left out, it counts as false: interpolation then escapes the content, so that tags in it
     * appear as text.
     */
    @Input() html?: boolean;
}
