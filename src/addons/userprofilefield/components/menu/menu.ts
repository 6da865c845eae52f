/*
 * Lets people choose one of the texts that a profile field lists line by line in its first
 * parameter, or shows the chosen one when there is no control. An option's value is the line as it
 * stands, and only its label is turned into plain text, so the saved value still matches the
 * field's list.
 */
import { Component } from '@angular/core';
import { ReactiveFormsModule } from '@angular/forms';
import { CoreMarkRequiredComponent } from '@core/components/mark-required/mark-required';
import { BASIC_PARTS } from '@core/components/parts';
import { CoreUserProfileFieldBaseComponent } from '@core/features/user/components/user-profile-field/base-component';
import { CoreUserProfileFieldValueComponent } from '@core/features/user/components/user-profile-field/field-value';
import { CorePlainNamePipe } from '@core/pipes/plain-name';
import type { UserProfileField } from '@core/features/user/services/user-profile-field-delegate';

/**
 * The prompt to choose has an empty value, so it is added only if no option is empty itself.
 * Options are tracked by their place, as two lines may be equal.
 */
@Component({
    selector: 'addon-user-profile-field-menu',
    imports: [
        BASIC_PARTS,
        CoreMarkRequiredComponent,
        CorePlainNamePipe,
        CoreUserProfileFieldValueComponent,
        ReactiveFormsModule,
    ],
    template: `
        @if (control) {
            <label class="core-select-field">
                <span [core-mark-required]="required">{{ field?.name }}</span>
                <select [formControl]="control" [required]="required">
                    @if (!options.includes('')) {
                        <option value="">{{ 'core.choosedots' | translate }}</option>
                    }
                    @for (option of options; track $index) {
                        <option [value]="option">{{ option | corePlainName }}</option>
                    }
                </select>
            </label>
            @if (control.touched && control.invalid) {
                <p role="alert">{{ errorText }}</p>
            }
        } @else {
            <core-user-profile-field-value [field]="field" />
        }
    `,
    styleUrl: './menu.scss',
})
export class AddonUserProfileFieldMenuComponent extends CoreUserProfileFieldBaseComponent {
    options: string[] = [];

    protected override initForEdit(field: UserProfileField): void {
        super.initForEdit(field);

        // The pair comes first in the pattern; otherwise each Windows line end would count twice
        // and leave an empty option between two lines. A line end after the last option does make
        // an empty one.
        this.options = field.param1 ? field.param1.split(/\r\n|\r|\n/) : [];
    }
}
