import { type AbstractControl, FormArray, FormControl, FormGroup, type ValidatorFn } from '@angular/forms';

/** What scripts of sites make forms with. The framework's own one would come with the first page of the app. */
export const FormBuilder = {
    control: (value: unknown, validators?: ValidatorFn | ValidatorFn[]): FormControl =>
        new FormControl(value, validators),

    /** Members are controls, values, or values with their validators: `{ name: ['', Validators.required] }`. */
    group: (members: Record<string, unknown>): FormGroup =>
        new FormGroup(Object.fromEntries(Object.entries(members).map(([name, member]) => [name, makeControl(member)]))),

    /** Members are written as those of a group. */
    array: (members: unknown[], validators?: ValidatorFn | ValidatorFn[]): FormArray =>
        new FormArray(members.map(makeControl), validators),
};

function makeControl(member: unknown): AbstractControl {
    if (member instanceof FormControl || member instanceof FormGroup || member instanceof FormArray) {
        return member;
    }

    const [value, validators] = Array.isArray(member) ? member : [member];

    return new FormControl(value, validators as ValidatorFn | ValidatorFn[] | undefined);
}
