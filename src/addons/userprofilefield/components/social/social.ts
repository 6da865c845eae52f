import { Component } from '@angular/core';
import { ReactiveFormsModule } from '@angular/forms';
import { BASIC_PARTS, FORM_PARTS } from '@core/components/parts';
import { CoreUserProfileFieldBaseComponent } from '@core/features/user/components/user-profile-field/base-component';
import { CoreUserProfileFieldValueComponent } from '@core/features/user/components/user-profile-field/field-value';

@Component({
    selector: 'addon-user-profile-field-social',
    imports: [BASIC_PARTS, CoreUserProfileFieldValueComponent, FORM_PARTS, ReactiveFormsModule],
    template: `
        @if (control) {
            <ion-input
                fill="outline"
                labelPlacement="stacked"
                autocapitalize="none"
                [formControl]="control"
                [label]="field?.name"
                [errorText]="'core.required' | translate"
            />
        } @else {
            <core-user-profile-field-value [field]="field" />
        }
    `,
})
export class AddonUserProfileFieldSocialComponent extends CoreUserProfileFieldBaseComponent {}
