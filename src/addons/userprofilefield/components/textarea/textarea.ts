import { Component } from '@angular/core';
import { type FormControl, ReactiveFormsModule } from '@angular/forms';
import { BASIC_PARTS, FORM_PARTS } from '@core/components/parts';
import { CoreUserProfileFieldBaseComponent } from '@core/features/user/components/user-profile-field/base-component';
import { CoreUserProfileFieldValueComponent } from '@core/features/user/components/user-profile-field/field-value';
import type { UserProfileField } from '@core/features/user/services/user-profile-field-delegate';
import { CoreTextUtils } from '@core/services/utils/text';

@Component({
    selector: 'addon-user-profile-field-textarea',
    imports: [BASIC_PARTS, CoreUserProfileFieldValueComponent, FORM_PARTS, ReactiveFormsModule],
    template: `
        @if (control) {
            <ion-textarea
                fill="outline"
                labelPlacement="stacked"
                rows="4"
                [autoGrow]="true"
                [formControl]="control"
                [label]="field?.name"
                [errorText]="'core.required' | translate"
            />
        } @else {
            <core-user-profile-field-value [field]="field" />
        }
    `,
})
export class AddonUserProfileFieldTextareaComponent extends CoreUserProfileFieldBaseComponent {
    /** Sites keep the default in HTML. */
    protected override createFormControl(field: UserProfileField): FormControl<string | null> {
        const html = (field.defaultdata ?? '').replace(/<br\s*\/?>|<\/(p|div|li)>/gi, '\n');

        return super.createFormControl({
            ...field,
            defaultdata: CoreTextUtils.convertToElement(html).textContent.trim(),
        });
    }
}
