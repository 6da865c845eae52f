/*
 * Puts three directives into one component and drives them by changing its members. The text area
 * reports each resize through a counter, the span logs the types of the events it gets, and the
 * two inputs appear only when a test asks for them. Every test gets a fresh component.
 */
import { Component, type ComponentRef, NgZone } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { useApp } from '../../testing/unit/app';
import { render } from '../../testing/unit/render';
import { CoreAriaButtonClickDirective } from './aria-button';
import { CoreAutoFocusDirective } from './auto-focus';
import { CoreAutoRowsDirective } from './auto-rows';

@Component({
    imports: [CoreAriaButtonClickDirective, CoreAutoFocusDirective, CoreAutoRowsDirective, FormsModule],
    template: `
        <textarea
            rows="1"
            style="border: 0"
            [core-auto-rows]="text"
            [(ngModel)]="text"
            (onResize)="resized = resized + 1"
        ></textarea>
        <span [disabled]="disabled" (ariaButtonClick)="log.push($event.type)">Open</span>
        @if (hasFields) {
            <input id="first" core-auto-focus />
            <input id="second" [core-auto-focus]="false" />
        }
    `,
})
class FieldsComponent {
    text = '';
    resized = 0;
    disabled = true;
    hasFields = false;
    log: string[] = [];
}

describe('Directives of fields and buttons', () => {
    const app = useApp();
    let fields: ComponentRef<FieldsComponent>;
    const find = <T extends HTMLElement>(selector: string): T => fields.location.nativeElement.querySelector(selector);
    const change = (members: Partial<FieldsComponent>): void => {
        // Running in the zone makes Angular update the page once the members are set, so a test
        // can read simple bindings such as tabIndex directly afterwards.
        app.injector.get(NgZone).run(() => void Object.assign(fields.instance, members));
    };

    beforeEach(() => (fields = app.injector.get(NgZone).run(() => render(app, FieldsComponent))));
    afterEach(() => fields.destroy());

    it('makes a text field as high as its text', async () => {
        const field = find<HTMLTextAreaElement>('textarea');
        const height = field.offsetHeight;
        // The first resize comes from the empty text and must leave the one-row height nearly as
        // it was. Later checks compare with that height, with less than 5 pixels of tolerance.
        await vi.waitFor(() => expect(fields.instance.resized).toBe(1));
        expect(Math.abs(field.offsetHeight - height)).toBeLessThan(5);

        for (const text of ['One\ntwo', 'One\ntwo\nthree\nfour']) {
            change({ text });
            await vi.waitFor(() => expect(field.value).toBe(text));
            // Equal heights mean that nothing is left to scroll, so the field has grown with its
            // text.
            await vi.waitFor(() => expect(field.clientHeight).toBe(field.scrollHeight));
        }
        change({ text: '' });
        // Emptying the text must also shrink the field again, from four rows to one.
        await vi.waitFor(() => expect(Math.abs(field.offsetHeight - height)).toBeLessThan(5));
    });

    it('makes any element a button, which keys pass over while it is disabled', () => {
        const button = find('span');
        expect([button.role, button.tabIndex, button.className]).toEqual(['button', -1, 'clickable']);

        change({ disabled: false });
        expect(button.tabIndex).toBe(0);
        change({ disabled: true });
        expect(button.tabIndex).toBe(-1);

        button.click();
        // For the space bar only the release is reported, so pressing and releasing it counts as
        // one activation: the log has no keydown.
        ['keydown', 'keyup'].forEach(type => button.dispatchEvent(new KeyboardEvent(type, { key: ' ' })));
        expect(fields.instance.log).toEqual(['click', 'keyup']);
    });

    it('gives the focus to the field that asks for it', async () => {
        change({ hasFields: true });
        await vi.waitFor(() => expect(document.activeElement?.id).toBe('first'));
    });
});
