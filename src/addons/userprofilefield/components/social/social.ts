/*
 * Shows a profile field as a single line of text to edit, or as its plain value when there is no
 * control. It has no logic of its own: the control, the required mark and the error text come from
 * the base class.
 */
import { Component } from '@angular/core';
import { ReactiveFormsModule } from '@angular/forms';
import { CoreMarkRequiredComponent } from '@core/components/mark-required/mark-required';
import { BASIC_PARTS, FORM_PARTS } from '@core/components/parts';
import { CoreUserProfileFieldBaseComponent } from '@core/features/user/components/user-profile-field/base-component';
import { CoreUserProfileFieldValueComponent } from '@core/features/user/components/user-profile-field/field-value';

/**
 * Phone keyboards may begin a text with a capital letter, which would change an account name; the
 * input turns this off.
 */
@Component({
    selector: 'addon-user-profile-field-social',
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
                autocapitalize="none"
                [formControl]="control"
                [errorText]="errorText"
            >
                <span slot="label" [core-mark-required]="required">{{ field?.name }}</span>
            </ion-input>
        } @else {
            <core-user-profile-field-value [field]="field" />
        }
    `,
})
export class AddonUserProfileFieldSocialComponent extends CoreUserProfileFieldBaseComponent {}
