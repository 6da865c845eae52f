/*
 * Tests the profile field handlers through the delegate and the component that hosts a field, not
 * one by one. The first tests render a field in an empty form and check the control, the choices,
 * the length limit and the errors. The last ones render nothing and check what is sent to the
 * site. The handlers are registered once, before all tests, and the field shown last is kept so
 * that it can be destroyed.
 */
import { ApplicationRef, type ComponentRef } from '@angular/core';
import { FormGroup } from '@angular/forms';
import { CoreUserProfileFieldComponent } from '@core/features/user/components/user-profile-field/user-profile-field';
import {
    CoreUserProfileFieldDelegate,
    type UserProfileField,
} from '@core/features/user/services/user-profile-field-delegate';
import { CoreForms } from '@core/singletons/forms';
import { useApp } from '../../testing/unit/app';
import { render } from '../../testing/unit/render';
import { AddonUserProfileFieldCheckboxHandler } from './services/handlers/checkbox';
import { AddonUserProfileFieldDatetimeHandler } from './services/handlers/datetime';
import { AddonUserProfileFieldMenuHandler } from './services/handlers/menu';
import { AddonUserProfileFieldTextHandler } from './services/handlers/text';
import { AddonUserProfileFieldTextareaHandler } from './services/handlers/textarea';

const app = useApp();

// The app's own start list isn't used here, so a type that a test needs has to be registered by
// hand. No case has a social field, so that handler is left out.
beforeAll(() =>
    [
        AddonUserProfileFieldCheckboxHandler.instance,
        AddonUserProfileFieldDatetimeHandler.instance,
        AddonUserProfileFieldMenuHandler.instance,
        AddonUserProfileFieldTextHandler.instance,
        AddonUserProfileFieldTextareaHandler.instance,
    ].forEach(handler => CoreUserProfileFieldDelegate.registerHandler(handler)),
);

let shown: ComponentRef<unknown> | undefined;

afterEach(() => shown?.destroy());

/** Shows a field in a form, and gives its element and the form. */
const edit = async (field: Partial<UserProfileField>): Promise<{ element: HTMLElement; form: FormGroup }> => {
    // The form begins empty: the control in it comes from the field's component, which is what the
    // wait below relies on.
    const form = new FormGroup({});
    // A case can override these two, but the wait looks for "profile_field_a", so the shortname
    // has to stay "a".
    const whole = { shortname: 'a', name: 'A', ...field };
    const ref = render(app, CoreUserProfileFieldComponent);
    Object.entries({ field: whole, edit: true, form }).forEach(([name, value]) => ref.setInput(name, value));

    // Kept before the wait, so that the field is destroyed even if its control never comes.
    shown = ref;
    await vi.waitFor(() => {
        // Loading the component is nothing that the app would draw itself anew for outside of its zone.
        app.injector.get(ApplicationRef).tick();
        // The control exists once the component of the type has been loaded and has added it.
        expect(form.get('profile_field_a')).toBeTruthy();
    });

    return { element: ref.location.nativeElement, form };
};

describe('Profile fields of every site', () => {
    // The columns are the title, the field, the value its control begins with, and whether the
    // form is valid then. A required tick at false is invalid, but the same field is valid when
    // locked, since the user couldn't change it. The date default of 43200 seconds is noon UTC on
    // the first day of 1970, so the expected day holds from UTC-12 to just below UTC+12.
    it.each<[string, Partial<UserProfileField>, unknown, boolean]>([
        ['a tick', { datatype: 'checkbox', defaultdata: '1', required: 1 }, true, true],
        ['a tick that is needed', { datatype: 'checkbox', defaultdata: '0', required: 1 }, false, false],
        ['a tick that only others can set', { datatype: 'checkbox', required: 1, locked: 1 }, false, true],
        ['a text that is needed', { datatype: 'text', required: 1 }, '', false],
        ['a choice', { datatype: 'menu', param1: 'One\nTwo', defaultdata: 'Two' }, 'Two', true],
        ['a long text', { datatype: 'textarea', defaultdata: '<p>A &lt; B</p>' }, '<p>A &lt; B</p>', true],
        ['a date', { datatype: 'datetime', defaultdata: '43200', param3: '0' }, '1970-01-01', true],
        ['a time', { datatype: 'datetime', defaultdata: '', param3: '1' }, '', true],
    ])('begin with their default: %s', async (_, field, value, isValid) => {
        const { form } = await edit(field);

        expect([form.value.profile_field_a, form.valid]).toEqual([value, isValid]);
    });

    // The text mixes all three kinds of line ends. Taking "\r\n" for two breaks would put an empty
    // option between "One" and "Two".
    it('offer one choice a line, however the lines end', async () => {
        const { element } = await edit({ datatype: 'menu', param1: 'One\r\nTwo\nThree\rFour\n' });

        await vi.waitFor(() =>
            expect([...element.querySelectorAll('option')].map(({ value }) => value)).toEqual([
                'One',
                'Two',
                'Three',
                'Four',
                '',
            ]),
        );
    });

    // A leading number is enough, so "12 letters" limits to 12. Zero, a text without a number, an
    // empty one and a huge number must all leave the attribute away, which getAttribute reports as
    // null.
    it.each([
        ['30', '30'],
        ['12 letters', '12'],
        ['0', null],
        ['none', null],
        ['', null],
        ['99999999999', null],
    ])('limit texts only where they say so: "%s"', async (param2, expected) => {
        const { element } = await edit({ datatype: 'text', param2 });

        // The control can be there before its input is drawn, so the element needs a wait of its
        // own.
        await vi.waitFor(() => expect(element.querySelector('input')).toBeTruthy());
        expect(element.querySelector('input')?.getAttribute('maxlength')).toBe(expected);
    });

    it.each([{ datatype: 'text' }, { datatype: 'menu', param1: 'One' }])(
        'say what the site has against their value: $datatype',
        async field => {
            const { element, form } = await edit(field);

            // setErrors makes the control invalid without running its validators. A later change
            // of the value would run them and replace this error.
            form.get('profile_field_a')?.setErrors({ site: 'Somebody else has it' });
            CoreForms.showErrors(form);
            await vi.waitFor(() => {
                // Nothing here makes Angular redraw by itself, so each attempt of the wait does
                // it.
                app.injector.get(ApplicationRef).tick();
                expect(element.textContent).toContain('Somebody else has it');
            });
        },
    );

    // The expected times are computed in the time zone of the machine, as the handler does, so the
    // cases hold in any zone. Months count from 0, so 2 is March. A date without a time is sent as
    // noon, hence the 12.
    it.each([
        ['checkbox', true, '1'],
        ['checkbox', null, '0'],
        ['datetime', '2026-03-01T10:20', String(new Date(2026, 2, 1, 10, 20).getTime() / 1000)],
        ['datetime', '2026-03-01', String(new Date(2026, 2, 1, 12).getTime() / 1000)],
        ['datetime', '', ''],
        ['text', 'A < B', 'A < B'],
        ['textarea', '<ul><li>A</li></ul>', JSON.stringify({ text: '<ul><li>A</li></ul>', format: 1 })],
        ['textarea', 'A\nB', JSON.stringify({ text: '<p>A<br>B</p>', format: 1 })],
        ['textarea', null, JSON.stringify({ text: '', format: 1 })],
    ])('send what the site takes: %s %s', async (datatype, value, expected) => {
        const field = { shortname: 'a', datatype };

        // The signup flag and the "email" argument don't change these results, as the base handler
        // ignores both.
        expect(
            await CoreUserProfileFieldDelegate.getFieldsData([field], true, 'email', { profile_field_a: value }),
        ).toEqual([{ type: datatype, name: 'profile_field_a', value: expected }]);
    });
});
