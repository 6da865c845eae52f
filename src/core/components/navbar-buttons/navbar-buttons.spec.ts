/*
 * Checks how button groups declared deep inside a page end up in its header, and how the context
 * menus of several parts become one menu there. `change` alters the page's members as an event
 * would, and `openMenu` and `readMenu` go through the real popover. The tests then compare the
 * header's visible text, the menu's entries or the log of what the menu reported.
 */
import { Component, type ComponentRef, CUSTOM_ELEMENTS_SCHEMA, NgZone } from '@angular/core';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { CoreContextMenuComponent } from '@core/components/context-menu/context-menu';
import { CoreContextMenuItemComponent } from '@core/components/context-menu/context-menu-item';
import { useApp } from '../../../testing/unit/app';
import { findByLabel, render } from '../../../testing/unit/render';
import { CoreNavBarButtonsComponent } from './navbar-buttons';

/**
 * An outer page with the header that shows, and inside it a page whose header is hidden, so that
 * the nearest header is not the right target. Each number in `parts` adds another inner page with
 * a menu of its own.
 */
@Component({
    imports: [
        CoreContextMenuComponent,
        CoreContextMenuItemComponent,
        CoreNavBarButtonsComponent,
        IonButtons,
        IonContent,
        IonHeader,
        IonToolbar,
    ],
    schemas: [CUSTOM_ELEMENTS_SCHEMA],
    template: `
        <div class="ion-page">
            <ion-header>
                <ion-toolbar>
                    <ion-buttons slot="start" />
                    <ion-buttons slot="end">
                        <b>own</b>
                        @if (hasUserMenu) {
                            <core-user-menu-button>user</core-user-menu-button>
                        }
                    </ion-buttons>
                </ion-toolbar>
            </ion-header>
            <ion-content>
                <div class="ion-page">
                    <!-- This page's own header is not to be seen. -->
                    <ion-header style="display: none"><ion-buttons slot="end" /></ion-header>
                    <core-navbar-buttons slot="end" prepend [hidden]="isHidden"
                        ><b>one</b><b>two</b></core-navbar-buttons
                    >
                    <div slot="start">
                        <core-navbar-buttons><b>start</b></core-navbar-buttons>
                    </div>
                </div>
                @for (part of parts; track part) {
                    <div class="ion-page">
                        <core-navbar-buttons slot="end" [hidden]="part === hiddenPart">
                            <core-context-menu aria-label="Menu">
                                <core-context-menu-item
                                    [content]="'Edit ' + part"
                                    [priority]="part"
                                    (action)="log.push('edit ' + part)"
                                    (onClosed)="log.push('closed')"
                                />
                                <core-context-menu-item
                                    content="Show all"
                                    [hidden]="part !== 9"
                                    [toggle]="false"
                                    (toggleChange)="log.push('show all: ' + $event)"
                                />
                            </core-context-menu>
                        </core-navbar-buttons>
                    </div>
                }
            </ion-content>
        </div>
    `,
})
class PageComponent {
    /**
     * Puts a user menu button into the header, next to which the shared menu has to find its
     * place.
     */
    hasUserMenu = false;
    isHidden?: boolean;
    /**
     * Each number is the name of a part and the priority of its Edit entry. Only part 9 shows its
     * switch, too.
     */
    parts: number[] = [];
    /**
     * The part whose buttons are hidden while it stays in the page, unlike one taken out of
     * `parts`.
     */
    hiddenPart?: number;
    /**
     * What the menu's entries reported, in order.
     */
    log: string[] = [];
}

/**
 * Has nowhere to move its buttons to, so they have to work where they were written.
 */
@Component({
    imports: [CoreNavBarButtonsComponent],
    template: `
        <div class="ion-page">
            <core-navbar-buttons slot="end" [hidden]="isHidden"><b>lost</b></core-navbar-buttons>
        </div>
    `,
})
class PageWithoutHeaderComponent {
    isHidden = false;
}

describe('CoreNavBarButtonsComponent', () => {
    const app = useApp();
    let page: ComponentRef<PageComponent>;

    const getElement = (): HTMLElement => page.location.nativeElement;
    const getHeader = (): HTMLElement => getElement().querySelector('ion-header')!;
    // `innerText` leaves out what isn't displayed, so hidden buttons don't count. Runs of white
    // space become one space to make the comparison independent of the layout.
    const getHeaderText = (): string => getHeader().innerText.replace(/\s+/g, ' ').trim();
    // Looks for either label that the menu's button can carry. A button that isn't displayed has
    // no width and is left out.
    const getMenuButtons = (): HTMLElement[] =>
        findByLabel(getElement(), 'Menu')
            .concat(findByLabel(getElement(), 'Display options'))
            .filter(button => button.offsetWidth);
    // Angular checks the page when the zone's run ends, so most callers can look at the header
    // right after it, without waiting.
    const change = (members: Partial<PageComponent>): void => {
        app.injector.get(NgZone).run(() => Object.assign(page.instance, members));
    };
    const openMenu = async (): Promise<HTMLElement[]> => {
        // Exactly one button is the rule under test as well: two parts with a menu each must not
        // give two buttons.
        await vi.waitFor(() => expect(getMenuButtons()).toHaveLength(1));
        getMenuButtons()[0].click();
        await vi.waitFor(() =>
            expect(document.querySelector('ion-popover:not(.overlay-hidden) ion-item')).toBeTruthy(),
        );

        return [...document.querySelectorAll<HTMLElement>('ion-popover:not(.overlay-hidden) ion-item')];
    };
    const readMenu = async (): Promise<string[]> => {
        const items = await openMenu();
        const popover = items[0].closest('ion-popover')!;
        // `dismiss` resolves to false as long as the popover can't be closed yet, so it is tried
        // until it is true. An open popover left behind would be found by the next `openMenu`.
        await vi.waitFor(async () => expect(await popover.dismiss()).toBe(true));

        return items.map(item => item.innerText);
    };

    afterEach(() => page?.destroy());

    it('puts buttons into the nearest header that shows, in their order, and takes them back', async () => {
        page = render(app, PageComponent);
        // The group marked `prepend` goes before the header's own button, in the order of its
        // template. The start group takes its side from the element around it, as it has no slot
        // itself.
        await vi.waitFor(() => expect(getHeaderText()).toBe('start one two own'));

        // The whole group leaves the header, while the header's own button stays.
        change({ isHidden: true });
        expect(getHeaderText()).toBe('start own');

        // Back in front of `own`, not at the end: showing a group again must respect `prepend`
        // like the first time.
        change({ isHidden: false });
        expect(getHeaderText()).toBe('start one two own');
    });

    it('shows one menu for all parts of a page, for as long as the header is there', async () => {
        page = render(app, PageComponent, { hasUserMenu: true, parts: [1, 2] });
        // The higher priority comes first, so part 2 stands above part 1. The switches are hidden,
        // as neither part is 9.
        expect(await readMenu()).toEqual(['Edit 2', 'Edit 1']);
        // The plus sign in the selector asks for direct neighbours: the menu stands immediately
        // before the user menu button.
        expect(getHeader().querySelector('core-context-menu + core-user-menu-button')).toBeTruthy();

        // Hiding a part must take its entries out of the shared menu, though the menu itself lives
        // on.
        change({ hiddenPart: 2 });
        expect(await readMenu()).toEqual(['Edit 1']);

        // The first part brought the menu.
        change({ hiddenPart: undefined, parts: [2] });
        // Part 1 is gone, and the entry of part 2 still has a menu to stand in.
        expect(await readMenu()).toEqual(['Edit 2']);

        change({ parts: [] });
        // With no part left there is nothing to list, so no menu button may be visible.
        await vi.waitFor(() => expect(getMenuButtons()).toHaveLength(0));

        // A part that comes after the menu went must bring it back.
        change({ parts: [3] });
        expect(await readMenu()).toEqual(['Edit 3']);
    });

    it('runs what is chosen in the menu once, by mouse and by key', async () => {
        page = render(app, PageComponent, { parts: [1] });

        for (const choose of ['click', 'Enter']) {
            const [item] = await openMenu();
            // Ionic draws the item's inner button later than the item itself, and both ways of
            // choosing need that button.
            await vi.waitFor(() => expect(item.shadowRoot?.querySelector('button')).toBeTruthy());
            const button = item.shadowRoot!.querySelector('button')!;
            // Emptied for each round, so the second one can't pass on the entries of the first.
            page.instance.log = [];

            if (choose === 'click') {
                button.click();
            } else {
                // The browser clicks a button by itself, unless somebody takes the key.
                const event = new KeyboardEvent('keydown', {
                    key: 'Enter',
                    bubbles: true,
                    composed: true,
                    cancelable: true,
                });
                // `dispatchEvent` returns false when a listener prevented the default, and a
                // browser would then not click. Clicking only on true lets the test notice a menu
                // that acts on the key and on the click as well.
                if (button.dispatchEvent(event)) {
                    button.click();
                }
                button.dispatchEvent(new KeyboardEvent('keyup', { key: 'Enter', bubbles: true, composed: true }));
            }

            // The list has to match exactly: a second `edit 1` would fail it, and so would a close
            // reported before the action.
            await vi.waitFor(() => expect(page.instance.log).toEqual(['edit 1', 'closed']));
            expect(document.querySelector('ion-popover')).toBeNull();
        }
    });

    it('lists in the open menu what a page can offer only now', async () => {
        page = render(app, PageComponent, { parts: [1] });
        const popover = (await openMenu())[0].closest('ion-popover')!;

        // The second part arrives while the popover is open. Its entry has to appear in the list
        // on screen and take its place by priority, above the one already there.
        change({ parts: [1, 2] });
        await vi.waitFor(() =>
            expect([...popover.querySelectorAll('ion-item')].map(item => item.innerText)).toEqual(['Edit 2', 'Edit 1']),
        );
        await popover.dismiss();
    });

    it('tells what a switch in the menu was set to', async () => {
        page = render(app, PageComponent, { parts: [9] });
        // The first entry is `Edit 9`, which has the priority; the switch comes second.
        const [, item] = await openMenu();

        item.querySelector('ion-toggle')!.click();
        // The switch starts at false, so one click reports true. Nothing about closing is logged,
        // and the popover is dismissed by hand below.
        await vi.waitFor(() => expect(page.instance.log).toEqual(['show all: true']));
        await item.closest('ion-popover')!.dismiss();
    });

    it('leaves buttons in a page that has no header', async () => {
        const lost = render(app, PageWithoutHeaderComponent);
        const element: HTMLElement = lost.location.nativeElement;
        // The text still shows inside the page itself, as there is no header to take it.
        await vi.waitFor(() => expect(element.innerText).toBe('lost'));

        // Set outside Angular's zone, so the change has to be checked by hand before the text is
        // read. Hiding must work for buttons that were never moved, too.
        lost.instance.isHidden = true;
        lost.changeDetectorRef.detectChanges();
        expect(element.innerText).toBe('');
        lost.destroy();
    });
});
