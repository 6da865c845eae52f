/*
 * Runs makeWayBack inside real routes, with a form page both on its own and beside a list. Before
 * each test the app goes to the home page and opens the form there, so the form's way back has a
 * page to return to. Tests then call goBack on the form created last and compare the path they end
 * at. A guard that can be held open keeps a navigation unfinished where a test needs that.
 */
import { Component } from '@angular/core';
import { provideRouter, RouteReuseStrategy } from '@angular/router';
import { IonContent } from '@ionic/angular/ion-content';
import { IonRouterOutlet } from '@ionic/angular/ion-router-outlet';
import { IonicRouteStrategy } from '@ionic/angular/ionic-route-strategy';
import { CoreNavigator, type NavigationOptions } from '@core/services/navigator';
import { NgZone, Router } from '@core/singletons/angular';
import { CorePromisedValue } from '@core/utils/promised-value';
import { useApp } from '../../../testing/unit/app';
import { render } from '../../../testing/unit/render';
import { CoreSplitViewComponent } from './split-view';
import { makeWayBack } from './way-back';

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

@Component({ selector: 'test-form', template: '' })
class FormComponent {
    /**
     * The router creates the pages, so this is how a test gets hold of the instance. Each new form
     * overwrites it.
     */
    static newest: FormComponent;
    /**
     * Has to be a field initializer or constructor call, since makeWayBack uses inject.
     */
    readonly goBack = makeWayBack({ isForm: true });

    constructor() {
        FormComponent.newest = this;
    }
}

describe('the way back from a page whose work is done', () => {
    let canLeave: boolean | Promise<boolean> = true;
    // The guard reads canLeave when it runs, so a test can swap in a promise after the routes are
    // set.
    const app = useApp([
        provideRouter([
            { path: 'main/home', component: PageComponent },
            { path: 'main/home/form', component: FormComponent, canDeactivate: [() => canLeave] },
            { path: 'main/courses', component: PageComponent },
            {
                path: 'main/list',
                component: ListComponent,
                children: [
                    { path: 'item', component: PageComponent },
                    { path: 'item/form', component: FormComponent },
                ],
            },
        ]),
        { provide: RouteReuseStrategy, useClass: IonicRouteStrategy },
    ]);
    const go = (path: string, options?: NavigationOptions): Promise<boolean> =>
        NgZone.run(() => CoreNavigator.navigate(path, { animated: false, ...options }));

    beforeAll(() => void render(app, RootComponent));
    beforeEach(async () => {
        canLeave = true;
        await go('/main/home', { reset: true });
        await go('/main/home/form');
    });
    afterEach(() => vi.restoreAllMocks());

    it('leads to the page before', async () => {
        await FormComponent.newest.goBack();
        expect(CoreNavigator.getCurrentPath()).toBe('/main/home');
    });

    // With item and then item/form, the inner outlet has a page to go back to, so the normal way
    // back ends at the item. With item/form alone it has none, so closeItem leads to the list.
    it.each([
        { opened: ['item', 'item/form'], end: '/main/list/item' },
        { opened: ['item/form'], end: '/main/list' },
    ])('leads from $opened beside a list to $end', async ({ opened, end }) => {
        await go('/main/list', { reset: true });
        for (const path of opened) {
            await go(`/main/list/${path}`);
        }
        await FormComponent.newest.goBack();
        expect(CoreNavigator.getCurrentPath()).toBe(end);
    });

    it('is taken at once when the app was reloaded while the form was being sent', async () => {
        // Leaves the form from beforeEach, so that the navigation below creates a new one.
        await FormComponent.newest.goBack();
        // Answers as if the form at the current address had been stored. Other keys yield null.
        vi.spyOn(Storage.prototype, 'getItem').mockImplementation(key =>
            key === 'stored-form' ? location.pathname : null,
        );
        // The new form asks to leave while this navigation still runs, so it goes back only after
        // the end of it.
        await go('/main/home/form');
        await vi.waitFor(() => expect(CoreNavigator.getCurrentPath()).toBe('/main/home'));
    });

    it('waits for those who have gone elsewhere', async () => {
        // Holds the guard open until it is resolved. Awaiting the navigation before that would
        // never end.
        const leave = (canLeave = new CorePromisedValue<boolean>());
        const arrival = go('/main/courses');
        await vi.waitUntil(() => Router.currentNavigation());
        // The form is still on screen, but a navigation is under way, so this call only starts
        // waiting.
        await FormComponent.newest.goBack();
        leave.resolve(true);
        await arrival;
        // The form's route isn't active now. This second call joins the wait that has already
        // begun.
        await FormComponent.newest.goBack();
        expect(CoreNavigator.getCurrentPath()).toBe('/main/courses');

        const back = vi.spyOn(CoreNavigator.instance, 'back');
        await CoreNavigator.leavePage();
        await vi.waitFor(() => expect(CoreNavigator.getCurrentPath()).toBe('/main/home'));
        // Two calls of goBack share one subscription, which ends after its first event, so the
        // step back is taken once.
        expect(back).toHaveBeenCalledTimes(1);
    });

    it('is over for those who have left the page', async () => {
        const form = FormComponent.newest;
        await go('/main/home', { reset: true });
        // The old form's way back ends when it is destroyed, which may come well after the
        // navigation.
        await vi.waitUntil(() => !document.querySelector('test-form'), { timeout: 10_000 });
        await go('/main/home/form');
        // The same address is open again, but in a new form. The old one's call must not move it.
        await form.goBack();
        expect(CoreNavigator.getCurrentPath()).toBe('/main/home/form');
    });
});
