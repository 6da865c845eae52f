import {
    type AbstractControl,
    type AbstractControlOptions,
    type AsyncValidatorFn,
    FormArray,
    FormControl,
    FormGroup,
    type ValidatorFn,
} from '@angular/forms';

type Validation = [
    validators?: ValidatorFn | ValidatorFn[] | AbstractControlOptions | null,
    asyncValidators?: AsyncValidatorFn | AsyncValidatorFn[] | null,
];

/** What scripts of sites make forms with. The framework's own one would come with the first page of the app. */
export const FormBuilder = {
    control: (value: unknown, ...validation: Validation): FormControl => new FormControl(value, ...validation),

    /** Members are controls, values, or values with their validators: `{ name: ['', Validators.required] }`. */
    group: (members: Record<string, unknown>, options?: AbstractControlOptions): FormGroup =>
        new FormGroup(
            Object.fromEntries(Object.entries(members).map(([name, member]) => [name, makeControl(member)])),
            options,
        ),

    /** Members are written as those of a group. */
    array: (members: unknown[], ...validation: Validation): FormArray =>
        new FormArray(members.map(makeControl), ...validation),
};

function makeControl(member: unknown): AbstractControl {
    if (member instanceof FormControl || member instanceof FormGroup || member instanceof FormArray) {
        return member;
    }

    const [value, ...validation] = Array.isArray(member) ? member : [member];

    return new FormControl(value, ...(validation as Validation));
}
