/*
 * Renders three labelled fields and checks both halves of the mark: the `required` property on the
 * native controls and the icon beside the label text.
 */
import { Component } from '@angular/core';
import { FORM_PARTS } from '@core/components/parts';
import { useApp } from '../../../testing/unit/app';
import { render } from '../../../testing/unit/render';
import { CoreMarkRequiredComponent } from './mark-required';

/**
 * Covers both ways to the field: two labels slotted into an Ionic input and one wrapped around a
 * native select. The second input switches the mark off.
 */
@Component({
    imports: [CoreMarkRequiredComponent, FORM_PARTS],
    template: `
        <ion-input><span slot="label" core-mark-required>Name</span></ion-input>
        <ion-input><span slot="label" [core-mark-required]="false">Place</span></ion-input>
        <label>
            <span core-mark-required>Country</span>
            <select></select>
        </label>
    `,
})
class FormComponent {}

describe('The mark of a required field', () => {
    const app = useApp();

    it('is a word on the label, and said by the field itself', async () => {
        const form = render(app, FormComponent);
        const element: HTMLElement = form.location.nativeElement;

        // Ionic draws its native inputs some time after the page is rendered, so they have to be
        // waited for.
        await vi.waitFor(() => expect(element.querySelectorAll('input')).toHaveLength(2));
        // The values follow the order in the document: Name, Place, then the select for Country.
        await vi.waitFor(() =>
            expect(
                [...element.querySelectorAll<HTMLInputElement>('input, select')].map(({ required }) => required),
            ).toEqual([true, false, true]),
        );
        // Place is missing from the list because its mark is off, so it has no icon at all.
        expect(
            [...element.querySelectorAll('ion-icon')].map(icon => [
                icon.parentElement?.textContent.trim(),
                icon.ariaLabel,
            ]),
        ).toEqual([
            ['Name', 'Required'],
            ['Country', 'Required'],
        ]);
        form.destroy();
    });
});
