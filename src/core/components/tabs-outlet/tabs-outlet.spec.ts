/*
 * Drives the tabs with a real router and Ionic's outlet: a home page holds them, their pages are
 * routes below /home, and other routes lead to pages without tabs. One root is rendered for the
 * whole suite, and the navigation is reset to /start before each test. A test then navigates,
 * clicks or goes back, and compares the address, the selected tab, the visible page and the header
 * buttons. Tab pages write to a shared log when they are entered or left, which shows missing and
 * doubled calls.
 */
import { Location } from '@angular/common';
import { Component } from '@angular/core';
import { NavigationEnd, provideRouter, Router, RouteReuseStrategy } from '@angular/router';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonRouterOutlet } from '@ionic/angular/ion-router-outlet';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { IonicRouteStrategy } from '@ionic/angular/ionic-route-strategy';
import { CoreNavBarButtonsComponent } from '@core/components/navbar-buttons/navbar-buttons';
import { CoreNavigator, type NavigationOptions } from '@core/services/navigator';
import { NgZone } from '@core/singletons/angular';
import { CoreDirectivesRegistry } from '@core/singletons/directives-registry';
import { wait } from '@core/utils/timing';
import { useApp } from '../../../testing/unit/app';
import { render } from '../../../testing/unit/render';
import { CoreTabsOutletComponent } from './tabs-outlet';

let log: string[] = [];
/**
 * Guard of the slow tab. The route calls it through a function of its own, so a test can set
 * another one though the routes are provided only once.
 */
let slowTab: () => Promise<boolean>;

@Component({
    selector: 'test-tab',
    imports: [CoreNavBarButtonsComponent],
    template: `
        <core-navbar-buttons slot="end"
            ><button>Edit {{ name }}</button></core-navbar-buttons
        >
        Page {{ name }}
    `,
})
class TabPageComponent {
    /**
     * Read once, when the page is made. That is enough, as IonicRouteStrategy doesn't reuse a page
     * for other parameters.
     */
    readonly name = CoreNavigator.getRequiredRouteParam('name');

    /**
     * Called for the DOM event of this name on the page's element, whether Ionic sends it or
     * pageEntered() of the tabs does.
     */
    ionViewDidEnter(): void {
        log.push(`${this.name} entered`);
    }

    ionViewDidLeave(): void {
        log.push(`${this.name} left`);
    }
}

@Component({
    selector: 'test-home',
    imports: [CoreTabsOutletComponent, IonButtons, IonHeader, IonToolbar],
    template: `
        <ion-header
            ><ion-toolbar><ion-buttons slot="end" /></ion-toolbar
        ></ion-header>
        <core-tabs-outlet hideUntil [tabs]="tabs" />
    `,
})
class HomePageComponent {
    /**
     * News has a path that goes on from /home, Files one that begins at the root; both lead below
     * home. News gets its id from initTab(), while that of Files is fixed so that tests can look
     * for it.
     */
    tabs = [
        { title: 'News', page: 'tab/news' },
        { title: 'Files', page: '/home/tab/files', id: 'own' },
        { title: 'Off', page: 'tab/off', enabled: false },
        { title: 'Slow', page: 'tab/slow', id: 'slow' },
    ];
}

@Component({ selector: 'test-top', template: 'Top' })
class TopPageComponent {}

@Component({ selector: 'test-root', imports: [IonRouterOutlet], template: '<ion-router-outlet />' })
class RootComponent {}

describe('CoreTabsOutletComponent', () => {
    // The router takes the first route that fits: tab/slow has to stand before tab/:name, which
    // would match it without asking the guard.
    const app = useApp([
        provideRouter([
            {
                path: 'home',
                component: HomePageComponent,
                children: [
                    { path: 'tab/slow', component: TopPageComponent, canActivate: [() => slowTab()] },
                    { path: 'tab/:name', component: TabPageComponent },
                ],
            },
            { path: 'start', component: TopPageComponent },
            { path: 'top', component: TopPageComponent },
            { path: 'slow', component: TopPageComponent, canActivate: [() => wait(50).then(() => true)] },
        ]),
        { provide: RouteReuseStrategy, useClass: IonicRouteStrategy },
    ]);
    let root: HTMLElement;

    const open = (path: string, options?: NavigationOptions): Promise<boolean> =>
        NgZone.run(() => CoreNavigator.navigate(path, options));

    const getSelected = (): string | undefined => root.querySelector<HTMLElement>('[aria-selected=true]')?.innerText;
    const getButtons = (): string[] =>
        [...root.querySelectorAll<HTMLElement>('ion-buttons button')]
            .filter(button => button.checkVisibility())
            .map(button => button.innerText);
    const getPage = (): string | undefined =>
        [...root.querySelectorAll<HTMLElement>('test-tab')].find(page => page.checkVisibility())?.innerText.trim();

    async function expectTab(selected: string, name: string): Promise<void> {
        // Compared as one array, so that tab, page and buttons have to fit at the same moment.
        await vi.waitFor(() =>
            expect([getSelected(), getPage(), getButtons()]).toEqual([selected, `Page ${name}`, [`Edit ${name}`]]),
        );
    }

    beforeAll(() => {
        root = render(app, RootComponent).location.nativeElement;
        root.style.cssText = 'position: absolute; inset: 0';
        // Also has the router listen to the browser's history, which going back relies on.
        app.injector.get(Router).initialNavigation();
    });
    beforeEach(async () => {
        await open('/start', { reset: true });
        await vi.waitFor(() => expect(root.querySelector('test-home')).toBeNull());
        // Emptied only when the old home page is gone, or an entry made on its way out would count
        // for the next test.
        log = [];
    });

    it('opens the page of the first tab, and nothing lies between it and the page before', async () => {
        await open('/home');
        await expectTab('News', 'news');

        // With no tab selected yet, loadTab() replaces /home in the history by /home/tab/news. So
        // a single step back has to reach /start.
        NgZone.run(() => app.injector.get(Location).back());
        await vi.waitFor(() => expect(CoreNavigator.getCurrentPath()).toBe('/start'));
    });

    it('calls nobody back who is on the way to another page before the first tab opens', async () => {
        // Leaves at the moment when home is reached. The guard of /slow takes 50 ms, and opening
        // the first tab meanwhile would cancel that navigation.
        const navigations = app.injector.get(Router).events.subscribe(event => {
            if (event instanceof NavigationEnd && event.url === '/home') {
                navigations.unsubscribe();
                void open('/slow');
            }
        });
        await open('/home');
        await vi.waitFor(() => expect(CoreNavigator.getCurrentPath()).toBe('/slow'));

        await NgZone.run(() => CoreNavigator.back());
        await expectTab('News', 'news');
    });

    it('stays on the page of a tab that it was opened with', async () => {
        await open('/home/tab/files');
        await expectTab('Files', 'files');
        await vi.waitFor(() => expect(root.querySelector('test-tab')?.id).toBe('own'));
    });

    it('shows the page and the header buttons of the open tab, however it was reached', async () => {
        await open('/home');
        await expectTab('News', 'news');

        root.querySelector<HTMLElement>('#own-tab')?.click();
        await expectTab('Files', 'files');

        await open('/home/tab/news');
        await expectTab('News', 'news');
        await vi.waitFor(() =>
            expect(log).toEqual(['news entered', 'files entered', 'news left', 'news entered', 'files left']),
        );
    });

    it('tells the open page that it is left and entered with the page around', async () => {
        await open('/home');
        await expectTab('News', 'news');

        await open('/top');
        await vi.waitFor(() => expect(log).toEqual(['news entered', 'news left']));
        await NgZone.run(() => CoreNavigator.back());
        await vi.waitFor(() => expect(log).toEqual(['news entered', 'news left', 'news entered']));
    });

    it('finds the right tab when a link leads past the one that was open', async () => {
        await open('/home');
        await expectTab('News', 'news');
        await open('/top');
        await vi.waitFor(() => expect(log).toContain('news left'));

        await open('/home/tab/files');
        await expectTab('Files', 'files');
        // News was the page that was left, but the outlet now shows Files, so News must not be
        // told that it is entered. Such a call could come late, hence the pause.
        await new Promise(resolve => setTimeout(resolve, 100));
        expect(log.filter(entry => entry.endsWith('entered'))).toEqual(['news entered', 'files entered']);
    });

    it.each([false, true])('comes back to the open tab at the address of the page around (left: %s)', async isLeft => {
        await open('/home/tab/files');
        await expectTab('Files', 'files');
        if (isLeft) {
            await open('/top');
            await vi.waitFor(() => expect(log).toContain('files left'));
        }

        // This address names no tab, so returnToTab() opens Files again. It is entered a second
        // time only if home was left in between.
        await open('/home');
        await vi.waitFor(() => expect(CoreNavigator.getCurrentPath()).toBe('/home/tab/files'));
        await expectTab('Files', 'files');
        await vi.waitFor(() =>
            expect(log).toEqual(isLeft ? ['files entered', 'files left', 'files entered'] : ['files entered']),
        );
    });

    it.each([true, false])('opens the tab that a link names while the page comes back (works: %s)', async isThere => {
        slowTab = () => wait(50).then(() => isThere);
        await open('/home/tab/files');
        await expectTab('Files', 'files');
        await open('/top');
        await vi.waitFor(() => expect(log).toContain('files left'));

        await open('/home');
        const tabs = CoreDirectivesRegistry.require(root.querySelector('core-tabs-outlet')!, CoreTabsOutletComponent);
        // Not awaited yet: the guard still takes its 50 ms, and a tab that is loading keeps
        // returnToTab() from opening Files in its place.
        const selection = NgZone.run(() => tabs.selectTab('slow'));
        // The page can be entered before the tab is there.
        tabs.ionViewDidLeave();
        NgZone.run(() => tabs.ionViewDidEnter());
        await selection;

        // After a refusal Files is still selected, and selectByIndex() ends with returnToTab(),
        // which opens it again. The slow tab's page is no test-tab, so expectTab() can't be used
        // here.
        await vi.waitFor(() =>
            expect(CoreNavigator.getCurrentPath()).toBe(isThere ? '/home/tab/slow' : '/home/tab/files'),
        );
        await vi.waitFor(() => expect(getSelected()).toBe(isThere ? 'Slow' : 'Files'));
    });
});
