/*
 * Gives Angular's two forms modules their lists of exported directives while the app runs, then
 * hands both modules back. Directives that both kinds of forms need stand in one shared list, and
 * each module adds its own to it.
 */
import { type Type, ɵɵsetNgModuleScope } from '@angular/core';
import {
    CheckboxControlValueAccessor,
    CheckboxRequiredValidator,
    DefaultValueAccessor,
    EmailValidator,
    FormArrayDirective,
    FormArrayName,
    FormControlDirective,
    FormControlName,
    FormGroupDirective,
    FormGroupName,
    FormsModule,
    MaxLengthValidator,
    MaxValidator,
    MinLengthValidator,
    MinValidator,
    NgControlStatus,
    NgControlStatusGroup,
    NgForm,
    NgModel,
    NgModelGroup,
    NgSelectOption,
    NumberValueAccessor,
    PatternValidator,
    RadioControlValueAccessor,
    RangeValueAccessor,
    ReactiveFormsModule,
    RequiredValidator,
    SelectControlValueAccessor,
    SelectMultipleControlValueAccessor,
    ɵNgNoValidate,
    ɵNgSelectMultipleOption,
} from '@angular/forms';

/**
 * A directive that is missing here simply matches nothing in a template, without an error.
 */
const SHARED: Type<unknown>[] = [
    CheckboxControlValueAccessor,
    CheckboxRequiredValidator,
    DefaultValueAccessor,
    EmailValidator,
    MaxLengthValidator,
    MaxValidator,
    MinLengthValidator,
    MinValidator,
    NgControlStatus,
    NgControlStatusGroup,
    NgSelectOption,
    NumberValueAccessor,
    PatternValidator,
    RadioControlValueAccessor,
    RangeValueAccessor,
    RequiredValidator,
    SelectControlValueAccessor,
    SelectMultipleControlValueAccessor,
    ɵNgNoValidate,
    ɵNgSelectMultipleOption,
];

/**
 * Both kinds of forms, for templates that are compiled while the app runs. The builder takes from modules what they export:
 * without this, `ngModel` would do nothing, and say nothing.
 */
export function getFormParts(): Type<unknown>[] {
    // This sets the module's whole scope instead of adding to it, so the shared list has to be
    // spread into both calls. Calling again writes the same lists.
    ɵɵsetNgModuleScope(FormsModule, { exports: [...SHARED, NgModel, NgModelGroup, NgForm] });
    // NgForm's selector skips forms that have a formGroup, so it doesn't compete with
    // FormGroupDirective when a template gets both modules.
    ɵɵsetNgModuleScope(ReactiveFormsModule, {
        exports: [
            ...SHARED,
            FormArrayDirective,
            FormArrayName,
            FormControlDirective,
            FormControlName,
            FormGroupDirective,
            FormGroupName,
        ],
    });

    return [FormsModule, ReactiveFormsModule];
}
