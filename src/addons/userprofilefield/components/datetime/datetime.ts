/*
 * Shows a profile field that holds a moment, stored as seconds, and lets people edit it as a date
 * with or without the time of day. The field's parameters set this choice and the range of years
 * before the control gets its value. The input's type, its limits and its value must all have the
 * same form, so all three depend on the one flag.
 */
import { Component } from '@angular/core';
import { type FormControl, ReactiveFormsModule } from '@angular/forms';
import { CoreMarkRequiredComponent } from '@core/components/mark-required/mark-required';
import { BASIC_PARTS, FORM_PARTS } from '@core/components/parts';
import { CoreUserProfileFieldBaseComponent } from '@core/features/user/components/user-profile-field/base-component';
import { CoreUserProfileFieldValueComponent } from '@core/features/user/components/user-profile-field/field-value';
import type { UserProfileField } from '@core/features/user/services/user-profile-field-delegate';
import { CoreTimeUtils } from '@core/services/utils/time';
import { dayjs } from '@core/utils/dates';
import { isTrueOrOne } from '@core/utils/values';

const DATE_FORMAT = 'core.strftimedaydate';

@Component({
    selector: 'addon-user-profile-field-datetime',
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
                [type]="hasTime ? 'datetime-local' : 'date'"
                [min]="min"
                [max]="max"
                [errorText]="errorText"
            >
                <span slot="label" [core-mark-required]="required">{{ field?.name }}</span>
            </ion-input>
        } @else {
            <core-user-profile-field-value [field]="field" [value]="dateText" />
        }
    `,
})
export class AddonUserProfileFieldDatetimeComponent extends CoreUserProfileFieldBaseComponent {
    protected hasTime = false;

    // The first and the last day that can be chosen.
    protected min?: string;
    protected max?: string;

    /**
     * A text that came with the field wins, even an empty one. Otherwise the seconds become
     * milliseconds for the date; a missing value, 0 or something that isn't a number gives an
     * empty text.
     */
    protected get dateText(): string {
        const { displayvalue, value } = this.field ?? {};

        return displayvalue ?? (Number(value) ? CoreTimeUtils.userDate(Number(value) * 1000, DATE_FORMAT) : '');
    }

    /** The first two parameters are years, the third one tells whether the time of the day matters. */
    protected override initForEdit(field: UserProfileField): void {
        // Has to come first, as the limits and the control's text are built according to it.
        this.hasTime = isTrueOrOne(field.param3);
        this.min = this.getLimit(field.param1, '01-01', '00:00');
        this.max = this.getLimit(field.param2, '12-31', '23:59');

        super.initForEdit(field);
    }

    protected override createFormControl(field: UserProfileField): FormControl<string | null> {
        const time = Number(field.defaultdata) * 1000;
        const control = super.createFormControl(field);
        // The input accepts only the form that fits its type. In UTC, 86400 becomes 1970-01-02, or
        // 1970-01-02T00:00 with the time. Missing data and 0 leave it empty.
        control.reset(time ? dayjs(time).format(this.hasTime ? 'YYYY-MM-DDTHH:mm' : 'YYYY-MM-DD') : '');

        return control;
    }

    /**
     * From 2020, 01-01 and 00:00 it makes 2020-01-01T00:00, or 2020-01-01 without the time. A
     * missing year or 0 means no limit on that side.
     */
    private getLimit(year: string | undefined, day: string, time: string): string | undefined {
        return Number(year) ? `${year}-${day}${this.hasTime ? `T${time}` : ''}` : undefined;
    }
}
