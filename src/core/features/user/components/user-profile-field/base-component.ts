import { booleanAttribute, Directive, Input, type OnInit } from '@angular/core';
import { FormControl, type FormGroup, Validators } from '@angular/forms';
import { Translate } from '@core/singletons/translate';
import { getProfileFieldFormName, type UserProfileField } from '../../services/user-profile-field-delegate';

/** Base of the components that show and edit one kind of profile field. */
@Directive()
export class CoreUserProfileFieldBaseComponent<T = string> implements OnInit {
    @Input() field?: UserProfileField;
    @Input({ transform: booleanAttribute }) edit = false;
    @Input({ transform: booleanAttribute }) disabled = false;

    /** Gets the field's control while the field is edited. */
    @Input() form?: FormGroup;

    protected required = false;
    protected control?: FormControl<T | null>;

    /** What the site has against the value, or that there has to be one. */
    protected get errorText(): string {
        return this.control?.errors?.['site'] ?? Translate.instant('core.required');
    }

    ngOnInit(): void {
        if (this.field && this.edit) {
            this.initForEdit(this.field);
        }
    }

    protected initForEdit(field: UserProfileField): void {
        this.required = !!field.required;
        this.control = this.createFormControl(field);
        this.form?.addControl(getProfileFieldFormName(field), this.control);
    }

    protected createFormControl(field: UserProfileField): FormControl<T | null> {
        return new FormControl(
            { value: (field.defaultdata ?? '') as T, disabled: this.disabled },
            this.required && !field.locked ? Validators.required : null,
        );
    }
}
