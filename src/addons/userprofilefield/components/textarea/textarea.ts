import { Component } from '@angular/core';
import { ReactiveFormsModule } from '@angular/forms';
import { IonTextarea } from '@ionic/angular/ion-textarea';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreUserProfileFieldBaseComponent } from '@core/features/user/components/user-profile-field/base-component';
import { CoreUserProfileFieldValueComponent } from '@core/features/user/components/user-profile-field/field-value';

@Component({
    selector: 'addon-user-profile-field-textarea',
    imports: [CoreUserProfileFieldValueComponent, IonTextarea, ReactiveFormsModule, TranslatePipe],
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
export class AddonUserProfileFieldTextareaComponent extends CoreUserProfileFieldBaseComponent {}
