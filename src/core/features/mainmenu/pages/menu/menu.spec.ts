/*
 * Runs the main menu in a real router outlet, with six handlers of its own besides the home tab,
 * and checks the bar, links, removed tabs, badges and the back button. The app, the account and
 * the handlers are shared by all tests. Before each test the window gets the size of a phone and
 * the delegate asks the handlers again; after it, mocks and switches are put back and the app
 * leaves the menu. A test therefore begins with open() or a navigation of its own.
 */
import { ApplicationInitStatus, ApplicationRef, Component, createComponent, EnvironmentInjector } from '@angular/core';
import { RouteReuseStrategy, ROUTES, type Routes } from '@angular/router';
import { IonRouterOutlet } from '@ionic/angular/ion-router-outlet';
import { IonicRouteStrategy } from '@ionic/angular/ionic-route-strategy';
import { CoreContentLinksHelper } from '@core/features/contentlinks/services/contentlinks-helper';
import { CoreNavigator } from '@core/services/navigator';
import { CoreScreen } from '@core/services/screen';
import { CoreSites } from '@core/services/sites';
import { NgZone } from '@core/singletons/angular';
import { CoreUtils } from '@core/services/utils/utils';
import { CoreEvents } from '@core/singletons/events';
import { NavController } from '@core/singletons/ionic';
import { CoreApplicationInitStatus } from '@core/utils/application-init-status';
import { MAIN_MENU_ROUTES, provideModuleRoutes } from '@core/utils/routes';
import { useAccounts } from '../../../../../testing/unit/account';
import { CoreMainMenuDeepLinkManager } from '../../classes/deep-link-manager';
import { CoreMainMenuHomeModule } from '../../mainmenu.feature';
import { CoreMainMenuModule } from '../../mainmenu.start';
import { CoreMainMenuProvider } from '../../services/mainmenu';
import { CoreMainMenuHomeDelegate } from '../../services/home-delegate';
import { CoreMainMenuDelegate, type MainMenuHandler, type MainMenuHandlerData } from '../../services/mainmenu-delegate';

/** The first page of a tab. */
@Component({ selector: 'test-tab', template: '' })
class TabComponent {
    /**
     * Looks for a link only when the page is created. Ionic keeps the pages of tabs that were
     * opened, so coming back to one doesn't run this again, and the menu has to treat the link
     * itself.
     */
    constructor() {
        new CoreMainMenuDeepLinkManager().treatLink();
    }
}

@Component({ selector: 'test-page', template: '' })
class PageComponent {}

@Component({ selector: 'test-outlet', template: '<ion-router-outlet />', imports: [IonRouterOutlet] })
class OutletComponent {}

/** Keeps its record and changes it in place, as handlers with a badge do. */
class TabHandler implements MainMenuHandler {
    /**
     * Switched by setOn. The delegate notices a change only when it asks isEnabled again.
     */
    isOn = true;
    readonly data: MainMenuHandlerData;

    constructor(
        readonly name: string,
        readonly priority: number,
        data: Partial<MainMenuHandlerData> = {},
    ) {
        // The given data comes last, so it can replace the defaults, and the page is the handler's
        // name unless told otherwise.
        this.data = { title: name, icon: 'fas-house', page: name, ...data };
    }

    async isEnabled(): Promise<boolean> {
        return this.isOn;
    }

    getDisplayData(): MainMenuHandlerData {
        return this.data;
    }
}

/**
 * Listed from the highest priority to the lowest. The plug-in ranks above all the others but is
 * meant for the "more" page only, so it shows that priority alone doesn't bring a handler onto the
 * bar.
 */
const handlers = [
    new TabHandler('plug-in', 5000, { onlyInMore: true }),
    new TabHandler('first', 4000),
    new TabHandler('second', 3000),
    new TabHandler('third', 2000),
    new TabHandler('fourth', 500),
    new TabHandler('fifth', 400),
];
/**
 * Skips the plug-in, third and fourth, which no test changes on its own.
 */
const [, first, second, , , fifth] = handlers;
/**
 * The mainMenuTabRoot in the data marks the first page of a tab. The menu compares it with the
 * tab's stack to clear what is behind that page, and needs it to take the back button for itself.
 * The course page has none, so it counts as an inner page.
 */
const tabRoutes: Routes = handlers.map(({ name }) => ({
    path: name,
    children: [
        { path: '', pathMatch: 'full', component: TabComponent, data: { mainMenuTabRoot: name } },
        { path: 'course/:courseId', component: PageComponent },
    ],
}));

/**
 * Both lie outside the menu: each test ends on login/sites, and settings is a page that covers the
 * menu.
 */
const otherRoutes: Routes = ['login/sites', 'settings'].map(path => ({ path, component: PageComponent }));
/**
 * The bar's order when everything fits. Home comes from its own feature and sorts between third,
 * with 2000, and fourth, with 500. The plug-in is left out.
 */
const ALL_TABS = ['first', 'second', 'third', 'home', 'fourth', 'fifth'];

describe('The main menu', () => {
    const { app, signIn } = useAccounts([
        { provide: ApplicationInitStatus, useExisting: CoreApplicationInitStatus },
        CoreMainMenuModule,
        CoreMainMenuHomeModule,
        { provide: RouteReuseStrategy, useClass: IonicRouteStrategy },
        provideModuleRoutes(MAIN_MENU_ROUTES, { children: tabRoutes }),
        { provide: ROUTES, multi: true, useValue: otherRoutes },
    ]);
    const path = (): string => CoreNavigator.getCurrentPath();
    const getButtons = (): HTMLIonTabButtonElement[] => [...document.querySelectorAll('ion-tab-button')];
    const getTabs = (): (string | undefined)[] => getButtons().map(({ tab }) => tab);
    const button = (name: string): HTMLElement | undefined => getButtons().find(({ tab }) => tab === name);
    // Waits for the address and for the mark on the bar, which are set by different parts: the
    // router and Ionic's tabs. Going on after the first alone could press a button before the menu
    // knows its tab.
    const waitForTab = async (name: string): Promise<void> => {
        await vi.waitFor(() => expect(path()).toBe(`/main/${name}`));
        await vi.waitFor(() => expect(document.querySelector('ion-tab-bar')?.selectedTab).toBe(name));
    };
    const select = async (name: string): Promise<void> => {
        // If the bar has no such button, nothing is clicked and the wait below fails.
        button(name)?.click();
        await waitForTab(name);
    };
    /** Presses the phone's button. Resolves with whether the menu left it to others. */
    const goBack = async (): Promise<boolean> => {
        let handle: ((next: () => void) => unknown) | undefined;
        // Every listener of the event registers through this function, so only the handler with
        // the menu's priority is kept, and those of Ionic or others are ignored.
        const register = (priority: number, handler: typeof handle): void => {
            handle = priority === -10 ? handler : handle;
        };
        let isLeftToOthers = false;

        document.dispatchEvent(new CustomEvent('ionBackButton', { detail: { register } }));
        // The menu's handler is asynchronous and selects a tab before it ends. Calling the
        // function passed in is its way to leave the button to the next handler.
        await handle?.(() => (isLeftToOthers = true));

        return isLeftToOthers;
    };
    const resize = (width: number, height: number): void => {
        // The getters stay replaced until the mocks are restored, so later updates of the menu in
        // the same test see the same size.
        vi.spyOn(window, 'innerWidth', 'get').mockReturnValue(width);
        vi.spyOn(window, 'innerHeight', 'get').mockReturnValue(height);
        NgZone.run(() => window.dispatchEvent(new Event('resize')));
    };
    const open = async (params = {}): Promise<void> => {
        await CoreNavigator.navigate('/main', { reset: true, params });
        // The navigation ends at /main, and the menu picks a tab afterwards. The pattern asks for
        // at least one character behind the slash: /main/first passes, /main doesn't.
        await vi.waitFor(() => expect(path()).toMatch(/^\/main\/./));
    };
    const setOn = async (handler: TabHandler, isOn: boolean): Promise<void> => {
        handler.isOn = isOn;
        // Asks this one handler again. The menu then gets a new list and can compare it with the
        // one before.
        await CoreMainMenuDelegate.updateHandler(handler);
    };
    // The default is worked out at each call, so it is the site that is current then. The menu
    // ignores badges of other sites.
    const announceBadge = (siteId = CoreSites.getCurrentSiteId()): void =>
        NgZone.run(() => CoreEvents.trigger(CoreMainMenuProvider.MAIN_MENU_HANDLER_BADGE_UPDATED, {}, siteId));

    beforeAll(async () => {
        handlers.forEach(handler => CoreMainMenuDelegate.registerHandler(handler));
        // Gives the home page something to show, without which the menu has no home tab. No test
        // opens that tab, so its page needs no route here.
        CoreMainMenuHomeDelegate.registerHandler({
            name: 'news',
            isEnabled: async () => true,
            getDisplayData: () => ({ title: 'News', page: 'news' }),
        });
        await signIn();

        const hostElement = document.body.appendChild(document.createElement('ion-app'));
        const environmentInjector = app.injector.get(EnvironmentInjector);
        const { hostView } = createComponent(OutletComponent, { environmentInjector, hostElement });
        app.injector.get(ApplicationRef).attachView(hostView);
    });

    beforeEach(async () => {
        // Comes before the menu is opened, as the number of tabs on the bar depends on the
        // window's size.
        resize(390, 844);
        // The test before may have switched handlers off. Their switches are back on by now, but
        // the delegate has to ask for them.
        await CoreMainMenuDelegate.updateHandlers();
    });

    afterEach(async () => {
        vi.restoreAllMocks();
        handlers.forEach(handler => (handler.isOn = true));
        // The selected tab and the history are fields of the menu's page, so the next test should
        // get a new page instead of this one.
        await CoreNavigator.navigate('/login/sites', { reset: true });
    });

    it('has the most important tabs on its bar, as many as fit', async () => {
        await open();
        expect(path()).toBe('/main/first');
        // Four tabs and "more" fit into a width of 390, so fourth and fifth are left for the
        // "more" page.
        expect(getTabs()).toEqual(['first', 'second', 'third', 'home', 'more']);

        await select('third');
        resize(220, 844);
        await vi.waitFor(() => expect(getTabs()).toEqual(['first', 'second', 'more']));
        // Third has lost its button but is still among the handlers. Only a tab that the site
        // takes away is closed, not one that no longer fits.
        expect(path()).toBe('/main/third');

        vi.spyOn(CoreScreen.instance, 'isTablet', 'get').mockReturnValue(true);
        resize(1024, 768);
        // All six tabs have room now, and the plug-in still isn't among them.
        await vi.waitFor(() => expect(getTabs()).toEqual([...ALL_TABS, 'more']));
        expect(document.querySelector('.core-tabs-side')).not.toBeNull();
    });

    it('hides its bar on the inner pages of a phone', async () => {
        const isHidden = (): boolean => !!document.querySelector('.core-tabs-hidden');

        await open();
        // The menu starts with its bar hidden, so its first appearance has to be waited for as
        // well.
        await vi.waitFor(() => expect(isHidden()).toBe(false));
        await CoreNavigator.navigateToSitePath('course/5');
        await vi.waitFor(() => expect(isHidden()).toBe(true));
        await CoreNavigator.back();
        await vi.waitFor(() => expect(isHidden()).toBe(false));
    });

    it('has nothing behind the first page of a tab, also for who came there by a link', async () => {
        // Opened by its address, the course has no first page of the tab below it. Second then
        // enters on top, and would have the course behind it if the menu didn't turn the direction
        // to back.
        await CoreNavigator.navigate('/main/second/course/5', { reset: true });
        await CoreNavigator.navigateToSitePath('second');

        // False means that there was no page to go back to.
        await expect(NavController.pop()).resolves.toBe(false);
        expect(path()).toBe('/main/second');
    });

    it('opens what the user was on the way to, once', async () => {
        // The mock answers that the link was handled, so nothing opens and the tab's own address
        // stays.
        const handleLink = vi.spyOn(CoreContentLinksHelper.instance, 'handleLink').mockResolvedValue(true);

        await open({ urlToOpen: 'https://campus.example/page.php' });
        await vi.waitFor(() => expect(handleLink).toHaveBeenCalledTimes(1));
        expect(handleLink).toHaveBeenCalledWith('https://campus.example/page.php', undefined, true);

        // With first gone the menu opens second, whose page is created now and looks for a link
        // too. The menu passes the link on only from its own address, so there is none to find and
        // the count stays at 1.
        await setOn(first, false);
        await vi.waitFor(() => expect(path()).toBe('/main/second'));
        expect(handleLink).toHaveBeenCalledTimes(1);
    });

    it('opens the page that the user was on the way to on top of the first tab', async () => {
        await open({ redirectPath: 'course/5', redirectOptions: { params: { sectionId: 3 } } });
        await vi.waitFor(() => expect(path()).toBe('/main/first/course/5'));
        // The parameters travel inside redirectOptions and have to reach the course, not the tab
        // below it.
        expect(CoreNavigator.getRouteNumberParam('sectionId')).toBe(3);

        await CoreNavigator.back();
        expect(path()).toBe('/main/first');
    });

    it('opens the first tab when the site takes away the open one', async () => {
        await open();
        await select('second');
        await CoreNavigator.navigate('course/5');

        // The loss of another tab must not disturb the open page, here even an inner one.
        await setOn(fifth, false);
        expect(path()).toBe('/main/second/course/5');
        await setOn(second, false);
        await vi.waitFor(() => expect(path()).toBe('/main/first'));
        // Fourth moves up into the free place. Fifth, which ranked behind it anyway, is still
        // switched off.
        expect(getTabs()).toEqual(['first', 'third', 'home', 'fourth', 'more']);
    });

    it('stays below a page that covers it, and opens the next link on top of its tab', async () => {
        await open();
        await select('second');
        await CoreNavigator.navigate('/settings');
        // The new size and the new list both make the menu look whether it has to open a tab,
        // which it must not do while the settings cover it.
        resize(400, 844);
        await CoreMainMenuDelegate.updateHandlers();
        // Nothing should happen here, so there is no change to wait for. The pause gives an
        // unwanted navigation the time to show.
        await CoreUtils.wait(100);
        expect(path()).toBe('/settings');

        // The menu comes back without a tab in its address but still knows that second was
        // selected. It returns there and treats the link itself, because that tab's first page
        // exists already.
        await CoreNavigator.navigateToSitePath('course/5', { params: { sectionId: 3 } });
        await vi.waitFor(() => expect(path()).toBe('/main/second/course/5'));
        expect(CoreNavigator.getRouteNumberParam('sectionId')).toBe(3);
    });

    it('tells on "more" that something is new behind it', async () => {
        const isMarked = (): boolean => !!button('more')?.querySelector('ion-badge');

        await open();
        // The record is changed in place and nothing is reloaded, so the menu learns of it only
        // through the event.
        first.data.badge = '2';
        announceBadge();
        await vi.waitFor(() => expect(button('first')?.textContent).toContain('2'));
        // First has a button of its own for its badge, so "more" stays unmarked. Fifth, below, has
        // none at this width.
        expect(isMarked()).toBe(false);

        fifth.data.badge = '3';
        announceBadge();
        await vi.waitFor(() => expect(isMarked()).toBe(true));

        fifth.data.badge = '';
        announceBadge();
        await vi.waitFor(() => expect(isMarked()).toBe(false));
        // The records are shared by all tests, and the clean-up after each resets only the
        // switches.
        first.data.badge = '';
    });

    it('goes back through the tabs, and leaves the rest to the app at the first', async () => {
        await open();
        await select('second');
        await select('third');
        await CoreNavigator.navigate('course/5');
        // Ionic goes back inside of a tab.
        await expect(goBack()).resolves.toBe(false);
        expect(path()).toBe('/main/third/course/5');
        await CoreNavigator.back();

        // The history starts as first, second, third. Going back drops third and second and
        // selects second, which is added again: first, second. The next time both are dropped and
        // only first is added.
        for (const tab of ['second', 'first']) {
            await expect(goBack()).resolves.toBe(false);
            await waitForTab(tab);
        }
        // One entry is left and it is the tab that was opened first, so the menu has nowhere to go
        // and calls the next handler.
        await expect(goBack()).resolves.toBe(true);
        expect(path()).toBe('/main/first');
    });
});
