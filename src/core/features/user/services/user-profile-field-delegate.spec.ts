/*
 * Tests the delegate and the component that shows a field with one made-up kind, `motto`, whose
 * handler is registered once before all tests. The handler returns the form's value as it is, and
 * its component draws an input when it has a control and plain text when it has none. The first
 * tests call the delegate directly. The later ones render the wrapping component and wait, because
 * a kind's component arrives through a promise.
 */
import { Component, type ComponentRef } from '@angular/core';
import { FormGroup, ReactiveFormsModule } from '@angular/forms';
import { useApp } from '../../../../testing/unit/app';
import { render } from '../../../../testing/unit/render';
import { CoreUserProfileFieldBaseComponent } from '../components/user-profile-field/base-component';
import { CoreUserProfileFieldComponent } from '../components/user-profile-field/user-profile-field';
import { CoreUserProfileFieldDelegate, type UserProfileField } from './user-profile-field-delegate';

@Component({
    imports: [ReactiveFormsModule],
    template: '@if (control) { <input [formControl]="control" /> } @else { {{ field?.value }} }',
})
class MottoComponent extends CoreUserProfileFieldBaseComponent {}

const app = useApp();
/**
 * It has only `datatype`, so the kind is read from there. The default fills the form, and
 * `required` makes an empty value invalid.
 */
const motto: UserProfileField = { shortname: 'motto', datatype: 'motto', defaultdata: 'Slowly', required: 1 };

beforeAll(() => {
    CoreUserProfileFieldDelegate.registerHandler({
        name: 'Motto',
        type: 'motto',
        // No site has it: what counts is that the app knows the kind.
        isEnabled: () => false,
        getComponent: async () => MottoComponent,
        getData: async (field, _signup, _registerAuth, values) =>
            CoreUserProfileFieldDelegate.getDefaultData(field, values),
    });
});

describe('Profile fields of a site', () => {
    // The last case has both members: an empty `type` wins over `datatype: 'motto'` because the
    // member exists, and no handler goes by the name ''.
    it.each<[string, UserProfileField[] | undefined, boolean]>([
        ['none', undefined, false],
        ['a known kind', [motto], false],
        ['an optional one of an unknown kind', [motto, { shortname: 'a', datatype: 'star' }], false],
        ['a required one of an unknown kind', [motto, { shortname: 'a', datatype: 'star', required: 1 }], true],
        ['an empty type, which counts', [{ ...motto, type: '' }], true],
    ])('block a sign-up or not: %s', (_, fields, expected) => {
        expect(CoreUserProfileFieldDelegate.hasRequiredUnsupportedField(fields)).toBe(expected);
    });

    it('give their values to the site', async () => {
        // The unknown kind comes first and has a value in the form, yet it gives undefined and is
        // filtered out.
        const fields = [{ shortname: 'a', datatype: 'star' }, motto];
        const values = { profile_field_motto: 'Carpe diem', profile_field_a: '*' };

        expect(await CoreUserProfileFieldDelegate.getFieldsData(fields, true, 'email', values)).toEqual([
            { type: 'motto', name: 'profile_field_motto', value: 'Carpe diem' },
        ]);
    });

    const show = (inputs: Partial<CoreUserProfileFieldComponent>): ComponentRef<CoreUserProfileFieldComponent> => {
        const ref = render(app, CoreUserProfileFieldComponent);
        Object.entries(inputs).forEach(([name, value]) => ref.setInput(name, value));

        return ref;
    };

    it('add themselves to the form where they are edited', async () => {
        const form = new FormGroup({});
        const ref = show({ field: motto, edit: true, form });

        // The control joins the form only once the kind's component has loaded, so the form is
        // still empty right after rendering.
        await vi.waitFor(() => expect(form.value).toEqual({ profile_field_motto: 'Slowly' }));
        await vi.waitFor(() => expect(ref.location.nativeElement.querySelector('input').value).toBe('Slowly'));
        // The group was created without controls, so its type accepts no value for the one added
        // later.
        form.setValue({ profile_field_motto: '' } as never);
        expect(form.valid).toBe(false);
        ref.destroy();
    });

    it('show their value, or nothing at all', async () => {
        const known = show({ field: { ...motto, value: 'Softly' } });
        // With neither `type` nor `datatype` the kind is '', which has no handler.
        const unknown = show({ field: { shortname: 'a', value: 'Loudly' } });

        await vi.waitFor(() => expect(known.location.nativeElement.textContent).toContain('Softly'));
        expect(unknown.location.nativeElement.textContent.trim()).toBe('');

        // A new object, not a changed member, is what tells Angular that the input is different.
        known.setInput('field', { ...motto, value: 'Slowly again' });
        await vi.waitFor(() => expect(known.location.nativeElement.textContent).toContain('Slowly again'));
        known.destroy();
        unknown.destroy();
    });
});
