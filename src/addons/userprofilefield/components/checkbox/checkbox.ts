/*
 * Shows a profile field that is either on or off: as a checkbox while there is a control to edit,
 * otherwise as a translated yes or no. Both ways read the stored text by the same rule, so they
 * can't disagree about what counts as ticked.
 */
import { Component } from '@angular/core';
import { FormControl, ReactiveFormsModule, Validators } from '@angular/forms';
import { CoreMarkRequiredComponent } from '@core/components/mark-required/mark-required';
import { BASIC_PARTS, FORM_PARTS } from '@core/components/parts';
import { CoreUserProfileFieldBaseComponent } from '@core/features/user/components/user-profile-field/base-component';
import { CoreUserProfileFieldValueComponent } from '@core/features/user/components/user-profile-field/field-value';
import type { UserProfileField } from '@core/features/user/services/user-profile-field-delegate';
import { isTrueOrOne } from '@core/utils/values';

@Component({
    selector: 'addon-user-profile-field-checkbox',
    imports: [
        BASIC_PARTS,
        CoreMarkRequiredComponent,
        CoreUserProfileFieldValueComponent,
        FORM_PARTS,
        ReactiveFormsModule,
    ],
    template: `
        @if (control) {
            <ion-checkbox labelPlacement="end" justify="start" [formControl]="control" [errorText]="errorText">
                <span [core-mark-required]="required">{{ field?.name }}</span>
            </ion-checkbox>
        } @else {
            <core-user-profile-field-value
                [field]="field"
                [value]="(isTicked(field?.value) ? 'core.yes' : 'core.no') | translate"
            />
        }
    `,
})
export class AddonUserProfileFieldCheckboxComponent extends CoreUserProfileFieldBaseComponent<boolean> {
    /**
     * Starts from the field's default data. A required box has to be ticked, not merely have a
     * value, as false is a value too. A locked field is exempt, since its user may be unable to
     * tick it and the form could then never become valid.
     */
    protected override createFormControl(field: UserProfileField): FormControl<boolean | null> {
        return new FormControl(
            { value: this.isTicked(field.defaultdata), disabled: this.disabled },
            this.required && !field.locked ? Validators.requiredTrue : null,
        );
    }

    /**
     * The template calls this for the stored value, and the control for its default.
     */
    protected isTicked(value?: string): boolean {
        return isTrueOrOne(value);
    }
}
