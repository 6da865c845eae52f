import { Component, Input } from '@angular/core';
import { CoreNoticeComponent } from '@core/components/notice/notice';
import { BASIC_PARTS } from '@core/components/parts';
import { CoreFormatTextDirective } from '@core/directives/format-text';

/** Stands in a form with work that the site has refused. Saving it sends it again. */
@Component({
    selector: 'core-refusal',
    imports: [BASIC_PARTS, CoreFormatTextDirective, CoreNoticeComponent],
    template: `
        <core-notice kind="warning" icon="fas-triangle-exclamation">
            <strong>{{ 'core.workrefused' | translate }}</strong>
            @if (reason) {
                <core-format-text [text]="'core.workrefusedreason' | translate: { $a: reason }" />
            }
        </core-notice>
    `,
})
export class CoreRefusalComponent {
    /** The site's word. HTML. */
    @Input({ required: true }) reason!: string;
}
