/*
 * Drives two comboboxes in one host with real clicks: one opens a menu and is bound with ngModel,
 * the other opens the host's modal. Both report to the same `chosen` list, which shows what was
 * emitted and in which order.
 */
import { Component, type ComponentRef, NgZone } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { IonSelectOption } from '@ionic/angular/ion-select-option';
import { ModalController } from '@core/singletons/ionic';
import { useApp } from '../../../testing/unit/app';
import { render } from '../../../testing/unit/render';
import { CoreComboboxComponent } from './combobox';

@Component({ template: '<p>Pick one</p>' })
class PickerComponent {}

@Component({
    imports: [CoreComboboxComponent, FormsModule, IonSelectOption],
    template: `
        <core-combobox label="Order" [(ngModel)]="order" (onChange)="chosen.push($event)">
            <ion-select-option value="name">By name</ion-select-option>
            <ion-select-option value="date">By date</ion-select-option>
        </core-combobox>
        <core-combobox
            interface="modal"
            label="Week"
            listboxId="weeks"
            [selection]="week"
            [modalOptions]="{ component: picker }"
            (onChange)="chosen.push($event)"
        />
    `,
})
class FilterComponent {
    order = 'date';
    week = 1;
    chosen: unknown[] = [];
    readonly picker = PickerComponent;
}

describe('CoreComboboxComponent', () => {
    const app = useApp();
    let filter: ComponentRef<FilterComponent>;
    // Gives the first match in the host. Menus and modals are looked up in the whole document
    // instead, as Ionic puts them outside it.
    const find = <T extends HTMLElement>(selector: string): T => filter.location.nativeElement.querySelector(selector);

    // Rendered inside Angular's zone, so that listeners registered meanwhile trigger change
    // detection when they fire.
    beforeEach(() => (filter = app.injector.get(NgZone).run(() => render(app, FilterComponent))));
    afterEach(() => filter.destroy());

    it('chooses from a menu', async () => {
        // The chosen text appears in the shadow root after Ionic has drawn the select, hence the
        // wait before clicking.
        await vi.waitFor(() => expect(find('ion-select').shadowRoot?.textContent).toContain('By date'));

        find('ion-select').click();
        await vi.waitFor(() =>
            expect(document.querySelectorAll('ion-popover:not(.overlay-hidden) ion-radio')).toHaveLength(2),
        );
        document.querySelector<HTMLElement>('ion-popover:not(.overlay-hidden) ion-radio')!.click();
        // One choice has to arrive by both ways, the form's model and the onChange output.
        await vi.waitFor(() => expect(filter.instance).toMatchObject({ order: 'name', chosen: ['name'] }));
    });

    it('chooses in the modal of its user, one at a time', async () => {
        const button = find('ion-button');
        expect(button.innerText.replace(/\s+/g, ' ')).toBe('Week 1');

        for (const data of [undefined, 0, 2]) {
            // The second click comes while the first modal is still opening; it must not open
            // another.
            button.click();
            button.click();
            await vi.waitFor(() => expect(document.querySelectorAll('ion-modal')).toHaveLength(1));
            expect(document.querySelector('ion-modal')?.id).toBe('weeks');
            // dismiss() gives true once there was a modal to close, so it is retried until the
            // modal is ready for it.
            await vi.waitFor(async () => expect(await ModalController.dismiss(data)).toBe(true));
            // The next round may start when the button no longer counts as expanded; a click
            // before that would be ignored.
            await vi.waitFor(() =>
                expect(button.ariaExpanded ?? button.getAttribute('aria-expanded')).not.toBe('true'),
            );
        }

        // Nothing and 0 are no choice.
        expect(filter.instance.chosen).toEqual([2]);
    });
});
