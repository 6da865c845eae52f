/*
 * Checks how core-action turns taps, keys and form submissions into deeds, on one page with forms,
 * a button nested in an item, and a plain element. An action records its name and stays pending
 * until a test settles it, so a test can look at an element while it is busy. The page is built
 * anew for each test, so the list of deeds starts empty.
 */
import { Component, type ComponentRef, NgZone } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonItem } from '@ionic/angular/ion-item';
import { CoreError } from '@core/classes/errors/error';
import { useApp } from '../../testing/unit/app';
import { render } from '../../testing/unit/render';
import { CoreActionDirective } from './action';

@Component({
    imports: [CoreActionDirective, IonButton, IonItem],
    template: `
        <form [core-action]="() => begin('form')"><button type="submit">Save</button></form>
        <ion-item button [core-action]="() => begin('item')">
            Ana <ion-button [core-action]="() => begin('button')">Call</ion-button>
        </ion-item>
        <span [core-action]="event => begin(event.type)">Any element</span>
        <form [core-action]="() => begin('key')"><input /><ion-button type="submit" [disabled]="!key" /></form>
    `,
})
class ActionsComponent {
    readonly deeds: string[] = [];
    key = '';
    /**
     * Each call of begin replaces finish and fail, so they settle only the latest deed.
     */
    finish!: () => void;
    fail!: (error: Error) => void;

    begin(deed: string): Promise<void> {
        this.deeds.push(deed);

        return new Promise((resolve, reject) => {
            this.finish = resolve;
            this.fail = reject;
        });
    }
}

describe('CoreActionDirective', () => {
    const app = useApp();
    let page: ComponentRef<ActionsComponent>;
    const find = (selector: string): HTMLElement => page.location.nativeElement.querySelector(selector);
    const isBusy = (selector: string): boolean => find(selector).classList.contains('core-busy');

    beforeEach(() => (page = app.injector.get(NgZone).run(() => render(app, ActionsComponent))));
    afterEach(() => page.destroy());

    it.each([
        { deed: 'form', element: 'form', tap: 'form button' },
        { deed: 'item', element: 'ion-item', tap: 'ion-item' },
        { deed: 'button', element: 'ion-button', tap: 'ion-button' },
    ])('makes one deed of two taps on a $deed, and nothing of what is around it', async ({ deed, element, tap }) => {
        // The first click sets core-busy before it returns, since runAction adds the class ahead
        // of its first await; the second finds the class and is dropped. A click on the inner
        // button also bubbles to the item, which ignores it because the event is already marked as
        // answered.
        find(tap).click();
        find(tap).click();
        expect([page.instance.deeds, isBusy(element)]).toEqual([[deed], true]);

        page.instance.finish();
        // The class goes shortly after the promise is settled, not at once; a tap before that
        // would be dropped.
        await vi.waitFor(() => expect(isBusy(element)).toBe(false));
        find(tap).click();
        expect(page.instance.deeds).toEqual([deed, deed]);
    });

    it('says what went wrong, and lets people try again', async () => {
        find('ion-button').click();
        page.instance.fail(new CoreError('The site is closed.'));

        await vi.waitFor(() =>
            expect(document.querySelector('ion-alert')?.textContent).toContain('The site is closed.'),
        );
        expect(isBusy('ion-button')).toBe(false);
    });

    it('enables the button of a form before the browser looks at it for the Enter key', async () => {
        const field = find('input');
        const button = await vi.waitFor(() => {
            const found = field.parentElement?.querySelector('button');
            expect(found?.disabled).toBe(true);

            return found;
        });

        page.instance.key = 'ladle';
        // Setting key draws nothing by itself. The keydown listener runs change detection during
        // the dispatch, so the button must be enabled as soon as dispatchEvent returns, without
        // waiting.
        field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }));
        expect(button?.disabled).toBe(false);
    });

    it('answers only keys that were pressed on the element', () => {
        const press = (type: string): boolean => find('span').dispatchEvent(new KeyboardEvent(type, { key: 'Enter' }));

        // A keyup alone can belong to a key that was pressed elsewhere before the focus came here.
        press('keyup');
        expect(page.instance.deeds).toEqual([]);
        press('keydown');
        press('keyup');
        expect(page.instance.deeds).toEqual(['keyup']);
    });
});
