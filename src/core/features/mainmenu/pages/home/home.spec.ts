/*
 * Runs the home page inside the real main menu, with two handlers whose enabled state the tests
 * switch. The tests share one app and one outlet, and each goes on from where the one before
 * ended, so their order matters: the first opens the page that the second works on. Navigations
 * and updates run inside Angular's zone so that the view follows them, and results are polled
 * because the page reacts later.
 */
import { ApplicationInitStatus, ApplicationRef, Component, createComponent, EnvironmentInjector } from '@angular/core';
import { RouteReuseStrategy } from '@angular/router';
import { IonRouterOutlet } from '@ionic/angular/ion-router-outlet';
import { IonicRouteStrategy } from '@ionic/angular/ionic-route-strategy';
import { CoreNavigator } from '@core/services/navigator';
import { NgZone } from '@core/singletons/angular';
import { CoreApplicationInitStatus } from '@core/utils/application-init-status';
import { MAIN_MENU_HOME_ROUTES, MAIN_MENU_TAB_ROUTES, provideModuleRoutes } from '@core/utils/routes';
import { useAccounts } from '../../../../../testing/unit/account';
import { CoreMainMenuHomeModule } from '../../mainmenu.feature';
import { CoreMainMenuModule } from '../../mainmenu.start';
import { CoreMainMenuHomeDelegate, type HomeHandler } from '../../services/home-delegate';
import { CoreMainMenuDelegate } from '../../services/mainmenu-delegate';

@Component({ selector: 'test-page', template: '' })
class PageComponent {}

@Component({ selector: 'test-outlet', template: '<ion-router-outlet />', imports: [IonRouterOutlet] })
class OutletComponent {}

/**
 * The pages that are on offer now. The handlers read it whenever they are asked, so a new value
 * counts only after the delegate has asked them again.
 */
let enabled = ['news', 'dates'];
const getHandler = (page: string, priority: number): HomeHandler => ({
    name: page,
    priority,
    isEnabled: () => enabled.includes(page),
    getDisplayData: () => ({ title: page, page }),
});

describe('The home page', () => {
    const { app, signIn } = useAccounts([
        { provide: ApplicationInitStatus, useExisting: CoreApplicationInitStatus },
        CoreMainMenuModule,
        CoreMainMenuHomeModule,
        { provide: RouteReuseStrategy, useClass: IonicRouteStrategy },
        provideModuleRoutes(MAIN_MENU_HOME_ROUTES, {
            children: ['news', 'dates'].map(path => ({ path, component: PageComponent })),
        }),
        provideModuleRoutes(MAIN_MENU_TAB_ROUTES, [{ path: 'course/:courseId', component: PageComponent }]),
    ]);
    const path = (): string => CoreNavigator.getCurrentPath();
    const getTabs = (): (string | undefined)[] =>
        [...document.querySelectorAll('page-core-mainmenu-home [role="tab"]')].map(tab => tab.textContent?.trim());
    // Replaces the whole offer: a page that isn't named is switched off, and a call without names
    // leaves nothing.
    const offer = async (...pages: string[]): Promise<void> => {
        enabled = pages;
        await NgZone.run(() => CoreMainMenuHomeDelegate.updateHandlers());
    };

    beforeAll(async () => {
        // Registered with the lower priority first, so that news can come first only by its
        // priority, 2 against 1, and not by the order of registration.
        CoreMainMenuHomeDelegate.registerHandler(getHandler('dates', 1));
        CoreMainMenuHomeDelegate.registerHandler(getHandler('news', 2));
        await signIn();

        const hostElement = document.body.appendChild(document.createElement('ion-app'));
        const environmentInjector = app.injector.get(EnvironmentInjector);
        const { hostView } = createComponent(OutletComponent, { environmentInjector, hostElement });
        app.injector.get(ApplicationRef).attachView(hostView);
    });

    it('opens what the user was on the way to, on top of its first tab', async () => {
        // No other feature adds a tab to the menu here, so home is the tab that opens, and
        // course/5 ends up below it.
        await NgZone.run(() => CoreNavigator.navigate('/main', { reset: true, params: { redirectPath: 'course/5' } }));
        await vi.waitFor(() => expect(path()).toBe('/main/home/course/5'));
        // Going back shows that the first tab was opened below the course, and not replaced by it.
        await NgZone.run(() => CoreNavigator.back());
        await vi.waitFor(() => expect(path()).toBe('/main/home/news'));
    });

    it('lets the user choose between what features show there, and says when there is nothing', async () => {
        await vi.waitFor(() => expect(getTabs()).toEqual(['news', 'dates']));

        // A single one needs no tabs.
        await offer('news');
        await vi.waitFor(() => expect(getTabs()).toEqual([]));
        // The tab for news keeps its record when dates goes, so the open page stays.
        expect(path()).toBe('/main/home/news');

        await offer();
        // The page leaves for /main only if its first complete list is empty. This list had tabs
        // before, so it stays and shows the empty box.
        await vi.waitFor(() => expect(document.querySelector('page-core-mainmenu-home core-empty-box')).toBeTruthy());

        await offer('dates');
        // News is gone from the list, so its address can't stay: the page moves on to the only tab
        // left.
        await vi.waitFor(() => expect(path()).toBe('/main/home/dates'));
    });

    it('has a tab in the main menu only while there is something on it', async () => {
        const getPages = async (...pages: string[]): Promise<string[]> => {
            await offer(...pages);
            // The home page's list has to change first, because the menu's answer about the home
            // tab depends on it.
            await NgZone.run(() => CoreMainMenuDelegate.updateHandlers());

            return CoreMainMenuDelegate.getHandlers().map(({ page }) => page);
        };

        expect(await getPages()).toEqual([]);
        expect(await getPages('dates')).toEqual(['home']);
    });
});
