/*
 * Checks when a split view closes its item as the screen shrinks from tablet to phone width. Each
 * row opens an item in a real router setup, optionally scrolls it or leaves the page and returns,
 * then shrinks the screen and counts the calls of closeItem. An item should close only if the list
 * opened it by itself and nobody has used it since.
 */
import { Component } from '@angular/core';
import { provideRouter, RouteReuseStrategy } from '@angular/router';
import { IonContent } from '@ionic/angular/ion-content';
import { IonRouterOutlet } from '@ionic/angular/ion-router-outlet';
import { IonicRouteStrategy } from '@ionic/angular/ionic-route-strategy';
import { CoreNavigator, type NavigationOptions } from '@core/services/navigator';
import { Breakpoint, CoreScreen } from '@core/services/screen';
import { NgZone } from '@core/singletons/angular';
import { useApp } from '../../../testing/unit/app';
import { render } from '../../../testing/unit/render';
import { CoreSplitViewComponent } from './split-view';

@Component({ selector: 'test-root', imports: [IonRouterOutlet], template: '<ion-router-outlet />' })
class RootComponent {}

@Component({ selector: 'test-page', template: '' })
class PageComponent {}

@Component({
    selector: 'test-list',
    imports: [CoreSplitViewComponent, IonContent],
    template: '<ion-content><core-split-view /></ion-content>',
})
class ListComponent {}

describe('CoreSplitViewComponent on a device that is turned', () => {
    const app = useApp([
        provideRouter([
            { path: 'home', component: PageComponent },
            { path: 'other', component: PageComponent },
            { path: 'list', component: ListComponent, children: [{ path: 'item', component: PageComponent }] },
        ]),
        { provide: RouteReuseStrategy, useClass: IonicRouteStrategy },
    ]);
    const go = (path: string, options?: NavigationOptions): Promise<boolean> =>
        NgZone.run(() => CoreNavigator.navigate(path, { animated: false, ...options }));
    // Bracket access reaches a method that isn't public, so no real window has to be resized.
    const setTablet = (isTablet: boolean): void =>
        CoreScreen.instance['updateBreakpointVisibility'](Breakpoint.MEDIUM, isTablet);

    beforeAll(() => void render(app, RootComponent));
    // Each row ends at phone width, so the next one needs the room back before it opens anything.
    beforeEach(() => setTablet(true));
    afterEach(() => vi.restoreAllMocks());

    // Rows set either isRead or isLeft, and the missing one counts as false. A replaced address
    // stands for the list opening an item by itself. By a link, list and item arrive in the same
    // navigation, which counts as asked for.
    it.each([
        { opened: 'by a link', list: false, replace: false, isRead: false, closes: false },
        { opened: 'in the list', list: true, replace: false, isRead: false, closes: false },
        { opened: 'by the list itself', list: true, replace: true, isRead: false, closes: true },
        { opened: 'by the list itself, and is scrolled', list: true, replace: true, isRead: true, closes: false },
        { opened: 'in the list, before a visit elsewhere', list: true, replace: false, isLeft: true, closes: false },
        {
            opened: 'by the list itself, before a visit elsewhere',
            list: true,
            replace: true,
            isLeft: true,
            closes: true,
        },
    ])('closes an item that was opened $opened: $closes', async ({ list, replace, isRead, isLeft, closes }) => {
        // Spied on the prototype, because the router creates the instance later. The real method
        // still runs.
        const close = vi.spyOn(CoreSplitViewComponent.prototype, 'closeItem');
        await go('/home', { reset: true });
        if (list) {
            await go('/list');
        }
        await go('/list/item', { replace });
        // The class appears once the split view knows of its item, and only then can a wheel event
        // or a turn be judged.
        const item = await vi.waitUntil(() => document.querySelector('.outlet-activated test-page'));
        if (isRead) {
            item.dispatchEvent(new WheelEvent('wheel', { bubbles: true }));
        }

        if (isLeft) {
            await go('/other');
            // By now the split view has seen its outlet empty and remembered the item.
            await vi.waitFor(() => expect(document.querySelector('.outlet-activated')).toBeNull());
            await go('/list');
            // Only the list was asked for. The split view itself adds the item, and that must not
            // change whether it counts as used.
            await vi.waitFor(() => expect(CoreNavigator.getCurrentPath()).toBe('/list/item'));
            // A hidden split view ignores the turn, so the item must be visible first.
            await vi.waitUntil(() => document.querySelector('.outlet-activated test-page')?.checkVisibility());
        }

        setTablet(false);
        expect(close).toHaveBeenCalledTimes(closes ? 1 : 0);
    });
});
