import { Component, Input } from '@angular/core';
import { LIST_PARTS } from '@core/components/parts';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreTextUtils } from '@core/services/utils/text';
import type { UserProfileField } from '../../services/user-profile-field-delegate';

/** Types whose plain value is markup. In others it is what somebody typed. */
const IS_HTML = /^(textarea|menu)$/;

/** A profile field that is only read: its name, and below it the value. */
@Component({
    selector: 'core-user-profile-field-value',
    imports: [CoreFormatTextDirective, LIST_PARTS],
    template: `
        @if (text) {
            <ion-item class="ion-text-wrap">
                <ion-label>
                    <p><core-format-text [text]="field?.name" contextLevel="system" [contextInstanceId]="0" /></p>
                    <core-format-text [text]="text" contextLevel="system" [contextInstanceId]="0" />
                </ion-label>
            </ion-item>
        }
    `,
})
export class CoreUserProfileFieldValueComponent {
    @Input() field?: UserProfileField;

    /** In place of what the site has. */
    @Input() value?: string;

    protected get text(): string | undefined {
        const { displayvalue, value, datatype, type = datatype } = this.field ?? {};

        return this.value ?? displayvalue ?? (IS_HTML.test(type ?? '') ? value : CoreTextUtils.escapeHTML(value));
    }
}
