/*
 * Shows a profile field of one line of text, whose parameters can limit its length and hide what
 * is typed. The limit is kept as the field gives it, and a separate getter decides whether the
 * input can be given it at all.
 */
import { Component } from '@angular/core';
import { ReactiveFormsModule } from '@angular/forms';
import { CoreMarkRequiredComponent } from '@core/components/mark-required/mark-required';
import { BASIC_PARTS, FORM_PARTS } from '@core/components/parts';
import { CoreUserProfileFieldBaseComponent } from '@core/features/user/components/user-profile-field/base-component';
import { CoreUserProfileFieldValueComponent } from '@core/features/user/components/user-profile-field/field-value';
import type { UserProfileField } from '@core/features/user/services/user-profile-field-delegate';
import { isTrueOrOne } from '@core/utils/values';

/** Greater ones would become 0 or 1 on their way into the input. */
const GREATEST_LENGTH = 2 ** 31 - 1;

@Component({
    selector: 'addon-user-profile-field-text',
    imports: [
        BASIC_PARTS,
        CoreMarkRequiredComponent,
        CoreUserProfileFieldValueComponent,
        FORM_PARTS,
        ReactiveFormsModule,
    ],
    template: `
        @if (control) {
            <ion-input
                fill="outline"
                labelPlacement="stacked"
                [formControl]="control"
                [type]="inputType"
                [maxlength]="inputLength"
                [errorText]="errorText"
            >
                <span slot="label" [core-mark-required]="required">{{ field?.name }}</span>
            </ion-input>
        } @else {
            <core-user-profile-field-value [field]="field" />
        }
    `,
})
export class AddonUserProfileFieldTextComponent extends CoreUserProfileFieldBaseComponent {
    inputType: 'password' | 'text' = 'text';

    /** Nothing where the field doesn't say. */
    maxLength?: number;

    /**
     * Null leaves the input without a limit, both where none is set and where it is too great for
     * the input.
     */
    protected get inputLength(): number | null {
        return this.maxLength && this.maxLength <= GREATEST_LENGTH ? this.maxLength : null;
    }

    protected override initForEdit(field: UserProfileField): void {
        super.initForEdit(field);

        if (field.param2) {
            // The text 40 gives 40. For 0 or a text that isn't a number the greatest value is
            // taken, which the getter above then turns into no limit.
            this.maxLength = parseInt(field.param2, 10) || Number.MAX_VALUE;
        }
        // Decides only how the input shows the text while it is edited; the value shown without a
        // control doesn't depend on it.
        this.inputType = isTrueOrOne(field.param3) ? 'password' : 'text';
    }
}
