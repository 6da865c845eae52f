/*
 * Renders Ionic's own tab bar with two buttons and sends arrow keys to the links inside, to check
 * that the focus goes from one button to the next. The key events pass through
 * CoreMainMenuRoleTab, which reads the order of the tabs from a plain object with the fields of
 * the menu page that it needs.
 */
import { Component } from '@angular/core';
import { IonTabBar } from '@ionic/angular/ion-tab-bar';
import { IonTabButton } from '@ionic/angular/ion-tab-button';
import { useApp } from '../../../../testing/unit/app';
import { render } from '../../../../testing/unit/render';
import type { CoreMainMenuPage } from '../pages/menu/menu';
import { CoreMainMenuRoleTab } from './menu-role-tab';

/**
 * The id and the page of the first tab differ on purpose: its button is found by "first", but the
 * key event names it by "home". With the bar at the bottom, the left and right arrows count.
 */
const page = { tabs: [{ id: 'first', page: 'home' }], morePageName: 'more', tabsPlacement: 'bottom' };

@Component({
    imports: [IonTabBar, IonTabButton],
    template: `
        <ion-tab-bar>
            <ion-tab-button id="first-tab" tab="home" href="/main/home" (keydown)="action.keyDown('home', $event)" />
            <ion-tab-button id="more-tab" tab="more" href="/main/more" (keydown)="action.keyDown('more', $event)" />
        </ion-tab-bar>
    `,
})
class TestComponent {
    action = new CoreMainMenuRoleTab(page as CoreMainMenuPage);
}

describe('CoreMainMenuRoleTab', () => {
    const app = useApp();

    it('moves the focus along the bar', async () => {
        const component = render(app, TestComponent);
        const getLink = (id: string): HTMLElement | null | undefined =>
            document.getElementById(id)?.shadowRoot?.querySelector('a');
        // Ionic fills the shadow root some time after the button is created.
        await vi.waitFor(() => expect(getLink('more-tab')).toBeTruthy());

        getLink('first-tab')?.focus();
        expect(document.activeElement?.id).toBe('first-tab');
        // Without composed the event would end at the shadow root and never reach the listener on
        // the button. The focused link is inside too, so document.activeElement gives its host.
        getLink('first-tab')?.dispatchEvent(
            new KeyboardEvent('keydown', { key: 'ArrowRight', bubbles: true, composed: true }),
        );
        expect(document.activeElement?.id).toBe('more-tab');

        // Ionic replaces some ids.
        document.getElementById('first-tab')!.id = 'tab-button-home';
        // No element is called first-tab now, so getButton falls back to "tab-button-" and the
        // page, which gives tab-button-home.
        getLink('more-tab')?.dispatchEvent(
            new KeyboardEvent('keydown', { key: 'ArrowLeft', bubbles: true, composed: true }),
        );
        expect(document.activeElement?.id).toBe('tab-button-home');
        component.destroy();
    });
});
