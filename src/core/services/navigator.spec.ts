/*
 * Drives the navigator through a real Angular router and Ionic outlet over a small tree of pages,
 * and checks addresses, history, parameters, tabs and changes of account. The outlet is attached
 * once before the tests, and each test then starts from a history that was reset to the home tab.
 * Guards, tabs, accounts and the browser's storage are shared by the tests, so those that change
 * them have to put them back or rely on the common set-up.
 */
import { ApplicationRef, Component, createComponent, EnvironmentInjector } from '@angular/core';
import {
    provideRouter,
    Router as AngularRouter,
    RouteReuseStrategy,
    type Routes,
    UrlSerializer,
} from '@angular/router';
import { IonRouterOutlet } from '@ionic/angular/ion-router-outlet';
import { IonicRouteStrategy } from '@ionic/angular/ionic-route-strategy';
import { CoreEvents } from '@core/singletons/events';
import { NavController } from '@core/singletons/ionic';
import { CorePromisedValue } from '@core/utils/promised-value';
import { nextTick } from '@core/utils/timing';
import { useApp } from '../../testing/unit/app';
import { openDatabases } from '../../testing/unit/databases';
import { FakeSite } from '../../testing/unit/fake-site';
import { FakeNetwork } from '../../testing/unit/network';
import { getDatabaseProviders } from './database';
import { CoreNavigator } from './navigator';
import { getUserChoice } from './navigator/choice';
import { CoreMainMenuTabs, type MainMenuTab, MY_COURSES_PAGE } from './navigator/main-menu-tabs';
import { TextUrlSerializer } from './navigator/url-serializer';
import { CoreNetwork } from './network';
import { CoreScreen } from './screen';
import { CoreSites } from './sites';

@Component({ selector: 'test-page', template: '' })
class PageComponent {}

@Component({ selector: 'test-other-page', template: '' })
class OtherPageComponent {}

@Component({ selector: 'test-outlet', template: '<ion-router-outlet />', imports: [IonRouterOutlet] })
class OutletComponent {}

/**
 * What the guard of the edit page answers. A promise keeps a navigation pending until the test
 * settles it.
 */
let canLeave: boolean | Promise<boolean> = true;
/**
 * It can be resolved only once, so the slow page is slow for a single test.
 */
const slowCode = new CorePromisedValue<void>();

/** The pages that every tab can open. */
const pages: Routes = [
    { path: '', pathMatch: 'full', component: PageComponent },
    { path: 'course/:courseId', component: PageComponent, data: { course: { kind: 'whole' } } },
    { path: 'course/:courseId/grades', component: OtherPageComponent },
    { path: 'edit', component: OtherPageComponent, canDeactivate: [() => canLeave] },
    { path: 'courses', component: PageComponent },
    {
        path: 'slow',
        // The navigation to this page hangs until a test resolves slowCode, which leaves time for
        // others to start meanwhile.
        loadComponent: async () => {
            await slowCode;

            return OtherPageComponent;
        },
    },
    { path: 'missing', loadComponent: () => import(/* @vite-ignore */ `${location.origin}/missing.js`) },
];
/**
 * Both tabs have the same pages, so a relative path works in either. "courses" is a tab as well as
 * a page within each tab, which lets tests tell /main/courses from /main/home/courses. Nothing
 * matches below a bare /main, so there the menu is open without a tab.
 */
const routes: Routes = [
    { path: '', pathMatch: 'full', component: PageComponent },
    { path: 'login/:page', component: PageComponent },
    {
        path: 'main',
        component: OutletComponent,
        children: [
            { path: 'home', children: pages },
            { path: 'courses', children: pages },
        ],
    },
];

describe('CoreNavigator', () => {
    const network = new FakeNetwork();
    const site = new FakeSite('https://campus.example');
    // The first entry is not a tab of the menu bar, so the landing page has to be the second one.
    // The fake menu hands out this very array, and a test can add a tab by pushing to it.
    const tabs: MainMenuTab[] = [{ page: 'badges', onlyInMore: true }, { page: 'home' }, { page: 'courses' }];
    const mainMenu: CoreMainMenuTabs = {
        getTabs: () => tabs,
        isMainMenuTab: async page => tabs.some(tab => tab.page === page && !tab.onlyInMore),
    };
    // Ionic's strategy compares route parameters too, so course/5 and course/6 are separate pages
    // in the history instead of one page that is updated.
    const app = useApp([
        network.provider,
        provideRouter(routes),
        { provide: RouteReuseStrategy, useClass: IonicRouteStrategy },
        { provide: UrlSerializer, useClass: TextUrlSerializer },
        ...getDatabaseProviders(),
        { provide: CoreMainMenuTabs, useValue: mainMenu },
    ]);

    // Also needed after a restart of the app, which is why it is a function of its own. No root
    // component is bootstrapped here, so the outlet is created by hand and attached for change
    // detection to reach it.
    const start = async (): Promise<void> => {
        network.answer = site.answer;
        await openDatabases();

        const hostElement = document.body.appendChild(document.createElement('ion-app'));
        const environmentInjector = app.injector.get(EnvironmentInjector);
        const { hostView } = createComponent(OutletComponent, { environmentInjector, hostElement });
        app.injector.get(ApplicationRef).attachView(hostView);
    };
    // The account added last is the current one. Tests that add two rely on that when they switch
    // back to the first.
    const addAccount = (username: string): Promise<string> => CoreSites.newSite(site.url, `${username}-token-1`);
    const getUrl = (): string => app.injector.get(AngularRouter).url;

    beforeAll(start);
    beforeEach(async () => {
        // This has to come before the navigation: a test may have ended on the edit page with a
        // guard that refuses, and the reset would be refused as well.
        canLeave = true;
        await CoreNavigator.navigate('/main/home', { reset: true });
    });
    afterEach(() => vi.restoreAllMocks());

    it.each([
        ['offers a new version', true, /There may be a new version/],
        ['says that there is no connection', false, /no connection to the internet/],
    ])('%s when the script of a page is missing', async (_, isOnline, text) => {
        vi.spyOn(CoreNetwork.instance, 'isOnline').mockReturnValue(isOnline);
        // The user declines the offer, so the page is not loaded anew in the middle of the test.
        // Only the online case asks through the browser's dialog; the other one shows an Ionic
        // alert.
        const offer = vi.spyOn(window, 'confirm').mockReturnValue(false);

        await expect(CoreNavigator.navigate('/main/home/missing')).resolves.toBe(false);

        if (isOnline) {
            expect(offer).toHaveBeenCalledExactlyOnceWith(expect.stringMatching(text));
        } else {
            // The alert is created asynchronously and may come after the navigation has resolved.
            const alert = await vi.waitUntil(() => document.querySelector('ion-alert'));
            expect(alert.message).toMatch(text);
            // Nobody presses its button, so it would stay in the document for the following tests.
            alert.remove();
        }
        expect(CoreNavigator.getCurrentPath()).toBe('/main/home');
    });

    it('opens relative and absolute paths', async () => {
        await CoreNavigator.navigate('course/5');
        await expect(CoreNavigator.navigate('grades')).resolves.toBe(true);
        expect(CoreNavigator.getCurrentPath()).toBe('/main/home/course/5/grades');

        // Three steps up drop "grades", "5" and "course", which leaves /main/home to add "courses"
        // to.
        await CoreNavigator.navigate('../../../courses');
        expect(CoreNavigator.isCurrent('/main/home/courses')).toBe(true);

        await CoreNavigator.navigate('/login/sites');
        expect(CoreNavigator.isCurrent('/login/sites')).toBe(true);
    });

    it('gets to a page although the one below opens its first part meanwhile, and that its own', async () => {
        // Not awaited, as it cannot end before slowCode is resolved below. The tick after it lets
        // it get under way.
        const arrival = CoreNavigator.navigate('/main/courses/slow');
        await nextTick();
        await CoreNavigator.navigate('/main/home/course/5', { replace: true });
        await nextTick();
        // Both replacing navigations are awaited while the slow one still hangs, so the test would
        // never go on if they had to wait for it. Nor may they cancel it: the slow page has to be
        // the one shown in the end.
        await CoreNavigator.navigate('/main/home/course/5/grades', { replace: true });
        slowCode.resolve();

        await expect(arrival).resolves.toBe(true);
        expect(CoreNavigator.getCurrentPath()).toBe('/main/courses/slow');
    });

    it('goes back page by page, past replaced ones', async () => {
        await CoreNavigator.navigate('course/5');
        // The history is now home, course/6 once course/5 is replaced, and then the grades. Going
        // back twice must therefore never show course/5.
        await CoreNavigator.navigate('../6', { replace: true });
        await CoreNavigator.navigate('grades');

        await CoreNavigator.back();
        expect(CoreNavigator.getCurrentPath()).toBe('/main/home/course/6');
        await CoreNavigator.back();
        expect(CoreNavigator.getCurrentPath()).toBe('/main/home');
    });

    it('goes up from a page that nobody came to from another one', async () => {
        // The reset leaves no page to go back to, so leaving has to work out the parent from the
        // address. No route matches /main/home/course, so the step after course/5 is /main/home,
        // where there is nothing further up.
        await CoreNavigator.navigate('/main/home/course/5/grades', { reset: true });

        for (const path of ['/main/home/course/5', '/main/home']) {
            await expect(CoreNavigator.leavePage()).resolves.toBe(true);
            expect(CoreNavigator.getCurrentPath()).toBe(path);
        }
        await expect(CoreNavigator.leavePage()).resolves.toBe(false);
    });

    it('leaves no page behind the only one, also when it opens in the middle of another navigation', async () => {
        // Left unawaited on purpose, so that the reset comes while this page is still opening. A
        // failed pop then shows that it did not slip into the history.
        void CoreNavigator.navigate('course/5');
        await CoreNavigator.navigate('/login/sites', { reset: true });

        await expect(NavController.pop()).resolves.toBe(false);
    });

    it('goes on from the new page only when it got there', async () => {
        const nextNavigation = { path: 'grades', options: { params: { sort: 'name' } } };

        // The path "grades" is resolved from the page just opened, not from the one where the call
        // was made.
        await CoreNavigator.navigate('course/5', { nextNavigation });
        expect(getUrl()).toBe('/main/home/course/5/grades?sort=name');

        await CoreNavigator.navigate('/main/home/edit');
        // The answer depends on the route having a guard, not on what the guard would say: it
        // would let the user go at this point.
        expect(CoreNavigator.currentRouteCanBlockLeave()).toBe(true);
        canLeave = false;
        // The guard refuses, so the second step must be dropped too. Otherwise "grades" would be
        // opened from the edit page.
        await expect(CoreNavigator.navigate('../course/5', { nextNavigation })).resolves.toBe(false);
        expect(CoreNavigator.isCurrent('/main/home/edit')).toBe(true);

        canLeave = true;
        await CoreNavigator.navigate('/main/home');
        expect(CoreNavigator.currentRouteCanBlockLeave()).toBe(false);
    });

    it('stays where the user has to sign in again when the page before is done', async () => {
        await CoreNavigator.navigate('/main/home/edit');
        const signingIn = CoreNavigator.navigate('/login/reconnect', { reset: true });
        // The first call comes while the sign-in page is still opening, the second once it is
        // there. Neither may lead back to the edit page.
        await CoreNavigator.back();
        await signingIn;
        await CoreNavigator.back();

        expect(CoreNavigator.getCurrentPath()).toBe('/login/reconnect');
    });

    describe('parameters', () => {
        it('that hold nothing are left out', async () => {
            // Only a holds a value; null and undefined must not turn up in the address as texts.
            await CoreNavigator.navigate('course/5', { params: { a: 1, b: null, c: undefined } });
            expect(getUrl()).toBe('/main/home/course/5?a=1');

            // The parameters of the page before are not carried over either, so a=1 is gone.
            await CoreNavigator.navigate('grades', { params: {} });
            expect(getUrl()).toBe('/main/home/course/5/grades');
        });

        it('can be objects, also after the page is loaded anew', async () => {
            const course = { id: 5, names: ['Biology'] };
            await CoreNavigator.navigate('course/5', { params: { course } });
            expect(getUrl()).not.toContain('Biology');
            // Within the same run the page gets the very object that was passed. After the restart
            // below it can only be an equal copy.
            expect(CoreNavigator.getRouteParam('course')).toBe(course);

            const url = getUrl();
            await app.restart();
            await start();
            // The router is used directly, as when a browser loads an address, so the object can
            // come only from what was kept for that address.
            await app.injector.get(AngularRouter).navigateByUrl(url);

            expect(CoreNavigator.getRouteParam('course')).toEqual(course);
        });

        it('are not mistaken for what the browser stores', async () => {
            // The key equals the course id in the path. A lookup that took any parameter for a
            // storage key would return this object instead of the text "5".
            localStorage.setItem('5', '{"secret":true}');

            await CoreNavigator.navigate('course/5');

            expect(CoreNavigator.getRouteParam('courseId')).toBe('5');
            localStorage.removeItem('5');
        });

        it('leave others some room in the storage', async () => {
            const fill = (length: number): void => localStorage.setItem('core-param-old', 'x'.repeat(length));
            // Searches for the longest value that fits by halving the step: 4,194,304, then
            // 2,097,152 and so on down to 128. A failed write leaves the last value that fitted in
            // place, so the storage ends up full but for a few characters.
            for (let length = 2 ** 22, step = length; step > 100; step /= 2) {
                try {
                    fill(length + step);
                    length += step;
                } catch {
                    // It is too much.
                }
            }
            // About 500 characters are free now. The 1000 written below fit only if the navigation
            // has made room by giving up older parameters.
            fill(localStorage.getItem('core-param-old')!.length - 500);

            await CoreNavigator.navigate('course/5', { params: { course: { id: 5 } } });

            expect(() => localStorage.setItem('other', 'x'.repeat(1000))).not.toThrow();
            localStorage.removeItem('other');
        });

        it('reach the page when the storage is full', async () => {
            // The spy is on the prototype because localStorage inherits its methods from there.
            const setItem = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
                throw new DOMException('Full', 'QuotaExceededError');
            });

            await expect(CoreNavigator.navigate('course/5', { params: { course: { id: 5 } } })).resolves.toBe(true);

            // Shows that storing was tried and failed, so the object below must have reached the
            // page another way.
            expect(setItem).toHaveBeenCalled();
            expect(CoreNavigator.getRouteParam('course')).toEqual({ id: 5 });
        });

        it('of an address are texts, never what the app itself has passed', async () => {
            // Of a name given twice the last value counts, here "b". The texts under "course" and
            // "choice" must not pass for objects, since anyone can write them into an address.
            await app.injector.get(AngularRouter).navigateByUrl('/main/home/course/5?choice=a&choice=b&course=c');

            expect(CoreNavigator.getRouteParam('choice')).toBe('b');
            expect(CoreNavigator.getRouteObjectParam('course')).toBeUndefined();
            expect(getUserChoice()).toBeUndefined();

            await CoreNavigator.navigate('grades', { params: { choice: { after: 1 } } });
            expect(getUserChoice()).toEqual({ after: 1 });
        });

        it('are read as numbers and booleans', async () => {
            // courseId is also part of the path, with the value 5. The 7 given here has to win
            // over it, and the 8 passed directly to the getter further down wins over both.
            const params = { no: '0', off: 'false', yes: '1', on: 'true', some: 'text', empty: '', courseId: '7' };
            await CoreNavigator.navigate('course/5/grades', { params });

            expect(
                ['no', 'off', 'yes', 'on', 'some', 'empty', 'missing'].map(name =>
                    CoreNavigator.getRouteBooleanParam(name),
                ),
            ).toEqual([false, false, true, true, true, false, undefined]);
            expect(CoreNavigator.getRouteNumberParam('courseId')).toBe(7);
            expect(CoreNavigator.getRouteNumberParam('some')).toBeUndefined();
            // Zero is a value like others and must not be taken for a missing one.
            expect(CoreNavigator.getRouteNumberParam('no')).toBe(0);
            expect(CoreNavigator.getRouteNumberParam('courseId', { params: { courseId: '8' } })).toBe(8);
            expect(() => CoreNavigator.getRequiredRouteParam('missing')).toThrow("Required param 'missing' not found.");
            expect(() => CoreNavigator.getRequiredRouteNumberParam('some')).toThrow(
                "Required number param 'some' not found.",
            );
            expect(() => CoreNavigator.getRequiredRouteBooleanParam('missing')).toThrow(
                "Required boolean param 'missing' not found.",
            );
        });
    });

    it('tells where the user is', async () => {
        await CoreNavigator.navigate('course/5', { params: { a: '1' } });

        const route = CoreNavigator.getCurrentRoute();
        expect(CoreNavigator.getRouteFullPath(route.snapshot)).toBe('/main/home/course/5');
        expect(CoreNavigator.isRouteActive(route)).toBe(true);
        expect(CoreNavigator.getCurrentRoute({ pageComponent: PageComponent })).toBe(route);
        expect(CoreNavigator.getCurrentRoute({ routeData: { course: { kind: 'whole' } } })).toBe(route);
        expect(CoreNavigator.getCurrentRoute({ pageComponent: OtherPageComponent })).toBeNull();
        expect(CoreNavigator.getCurrentMainMenuTab()).toBe('home');
        expect(CoreNavigator.getLandingTabPage()).toBe('home');
        // The current path has four parts. From there /main/home is two steps up and /main three,
        // and a slash at the end makes no difference. "/main/hom" matches only part of a name, so
        // it is no parent; the current page itself and foreign paths give an empty text too.
        expect(
            ['/main/home', '/main/home/', '/main', '/main/hom', '/main/home/course/5', '/other'].map(path =>
                CoreNavigator.getRelativePathToParent(path),
            ),
        ).toEqual(['../../', '../../', '../../../', '', '', '']);

        expect(CoreNavigator.isCurrentPathInTablet('**/course/*')).toBe(false);
        // The path has not changed since the check before, so only the size of the screen makes
        // the difference. The spy replaces the getter and is removed after the test.
        vi.spyOn(CoreScreen.instance, 'isTablet', 'get').mockReturnValue(true);
        expect(CoreNavigator.isCurrentPathInTablet('**/course/*')).toBe(true);
        expect(CoreNavigator.isCurrentPathInTablet('**/grades/*')).toBe(false);

        await CoreNavigator.navigate('/login/site');
        // The route object is still held here, though its page is no longer the current one.
        expect(CoreNavigator.isRouteActive(route)).toBe(false);
        expect(CoreNavigator.getCurrentMainMenuTab()).toBeUndefined();
    });

    it('knows who has left a page, or chosen another tab than its own, also before the other page is there', async () => {
        await CoreNavigator.navigate('edit', { params: { a: '1' } });
        const page = CoreNavigator.getCurrentRoute();
        expect(CoreNavigator.isInOtherTab(page)).toBe(false);
        expect(CoreNavigator.isStaying(page)).toBe(true);

        // Holds the guard open, so the user has chosen the other tab while the old page is still
        // shown. Both pages get the same a=1, so parameters alone cannot tell them apart.
        const leave = new CorePromisedValue<boolean>();
        canLeave = leave;
        const arrival = CoreNavigator.navigate('/main/courses', { params: { a: '1' } });
        await vi.waitFor(() => expect(CoreNavigator.isInOtherTab(page)).toBe(true));
        // The current tab follows the page that is shown, while isInOtherTab already follows the
        // choice.
        expect(CoreNavigator.getCurrentMainMenuTab()).toBe('home');
        expect(CoreNavigator.isStaying(page)).toBe(false);
        leave.resolve(true);
        await arrival;
        expect(CoreNavigator.isInOtherTab(page)).toBe(true);
        expect(CoreNavigator.isStaying(page)).toBe(false);

        // Only the tab counts for this question: home is the page's own tab again, although
        // another page of it is opened.
        await CoreNavigator.navigate('/main/home');
        expect(CoreNavigator.isInOtherTab(page)).toBe(false);
    });

    describe('main menu', () => {
        // By default a path is opened within the current tab, even when it starts with the name of
        // another tab. With preferCurrentTab off, "courses" means the tab. The last four paths
        // name no page and lead to the menu itself.
        it.each([
            ['course/5', {}, '/main/home/course/5'],
            ['/main/home/course/5', {}, '/main/home/course/5'],
            ['courses', {}, '/main/home/courses'],
            ['courses', { preferCurrentTab: false }, '/main/courses'],
            ['courses/course/5', { preferCurrentTab: false }, '/main/courses/course/5'],
            ['', {}, '/main'],
            ['/main/', {}, '/main'],
            ['./', {}, '/main'],
            ['main', {}, '/main'],
        ])('opens "%s" with %j at %s while its first tab is shown', async (path, options, expected) => {
            await CoreNavigator.navigateToMainMenuPath(path, options);

            expect(getUrl()).toBe(expected);
        });

        it('waits for a tab, when it has just been opened', async () => {
            await CoreNavigator.navigate('/main');
            // Must not be awaited here: it waits for a tab, and that is opened only by the next
            // statement. The path is then resolved within the tab that came, courses, and not
            // within home.
            const navigation = CoreNavigator.navigateToMainMenuPath('course/5');
            await CoreNavigator.navigate('/main/courses');

            await expect(navigation).resolves.toBe(true);
            expect(getUrl()).toBe('/main/courses/course/5');
        });

        it('is asked to open a page when it is not shown', async () => {
            await CoreNavigator.navigate('/login/sites');
            await CoreNavigator.navigateToMainMenuPath('course/5', { params: { a: 1 } });

            expect(CoreNavigator.isCurrent('/main')).toBe(true);
            // There is no tab yet to open the path in, so path and options travel as parameters of
            // the menu, which can follow them once it is there.
            expect(CoreNavigator.getRouteParam('redirectPath')).toBe('course/5');
            expect(CoreNavigator.getRouteParam('redirectOptions')).toEqual({ params: { a: 1 } });

            await CoreNavigator.navigate('/login/sites');
            await CoreNavigator.navigateToMainMenuPath('home');
            // The path is just the name of a tab, so it can be opened directly, without a
            // redirect.
            expect(getUrl()).toBe('/main/home');
        });
    });

    describe('accounts', () => {
        it('are changed for a page of another one', async () => {
            const ana = await addAccount('ana');
            const bo = await addAccount('bo');

            await expect(CoreNavigator.navigateToSitePath('course/5', { siteId: ana })).resolves.toBe(true);

            expect(CoreSites.getCurrentSiteId()).toBe(ana);
            expect(getUrl()).toBe('/main?redirectPath=course%2F5');

            // Both accounts show their menu under /main, so the address cannot tell whether it was
            // built anew. The old element leaving the document does.
            const menuOfAna = document.querySelector('ion-router-outlet test-outlet');
            await CoreNavigator.navigateToSiteHome({ siteId: bo });
            await vi.waitFor(() => expect(menuOfAna?.isConnected).toBe(false));
            expect(CoreSites.getCurrentSiteId()).toBe(bo);
            expect(getUrl()).toBe('/main');
            // With the menu of the same account already open, this goes on to its landing tab
            // instead of staying at /main.
            await CoreNavigator.navigateToSiteHome();
            expect(getUrl()).toBe('/main/home');
        });

        it('stay in use when a page of theirs lets nobody go', async () => {
            const ana = await addAccount('ana');
            const bo = await addAccount('bo');
            await CoreNavigator.navigate('/main/home/edit');
            canLeave = false;

            // The guard has to be asked before the account is changed. Otherwise bo's page would
            // stay open under ana's account.
            await expect(CoreNavigator.navigateToSitePath('course/5', { siteId: ana })).resolves.toBe(false);

            expect(CoreSites.getCurrentSiteId()).toBe(bo);
            expect(getUrl()).toBe('/main/home/edit');
        });

        it('keep to themselves what their pages were given, whoever has the address', async () => {
            await addAccount('ana');
            // The second value looks like a key of the parameter storage, but nothing is stored
            // under it. It must be read as missing, not handed to the page as a text.
            await CoreNavigator.navigate('course/5', { params: { course: { id: 5 }, module: 'core-param--gone' } });
            await addAccount('bo');

            expect(CoreNavigator.getRouteParam('course')).toBeUndefined();
            expect(CoreNavigator.getRouteParam('module')).toBeUndefined();
        });

        it('that have ended lead to the sign-in pages, which know where to go on', async () => {
            const ana = await addAccount('ana');
            await CoreSites.logout({ forceLogout: true });
            const expired = vi.fn();
            CoreEvents.once(CoreEvents.SESSION_EXPIRED, expired);
            const options = { siteId: ana, params: { a: 1 } };

            await expect(CoreNavigator.navigateToSitePath('course/5', options)).resolves.toBe(true);

            // The event carries everything needed to go on after signing in, with the options as
            // they were passed. The navigator opens no page itself, so the address stays the same.
            expect(expired).toHaveBeenCalledWith({ siteId: ana, redirectPath: 'course/5', redirectOptions: options });
            expect(getUrl()).toBe('/main/home');
        });

        it('that are not stored lead to the list of accounts', async () => {
            await CoreSites.logout();

            await CoreNavigator.navigateToSitePath('course/5', { siteId: 'unknown' });

            expect(getUrl()).toBe('/login/sites');
        });

        it('are left by a restart when something of them stays loaded', async () => {
            const ana = await addAccount('ana');
            await addAccount('bo');
            // The restart takes the place of the change of account: the call still resolves with
            // true, but no account is current afterwards.
            CoreSites.restartsAfterLogout = true;

            await expect(CoreNavigator.navigateToSitePath('course/5', { siteId: ana })).resolves.toBe(true);

            expect(CoreSites.getCurrentSite()).toBeUndefined();
            expect(getUrl()).toBe('/login/sites');
            // Restoring the mocks does not undo a plain assignment, so the flag is put back by
            // hand.
            CoreSites.restartsAfterLogout = false;
        });

        it('have the list of accounts behind the form for a password', async () => {
            await CoreNavigator.navigateToLoginCredentials({ siteUrl: site.url });

            expect(CoreNavigator.getRouteParam('siteUrl')).toBe(site.url);
            // The list was never opened in this test, so it must have been put into the history
            // beneath the form.
            await CoreNavigator.back();
            expect(getUrl()).toBe('/login/sites');
        });
    });

    it('opens the user’s courses first where the site wants that, and they have a tab', async () => {
        await addAccount('ana');
        const user = CoreSites.getRequiredCurrentSite();
        // The inner getInfo() runs before the return value is set, and a fresh spy calls the real
        // method, so the copy has the real data with one field changed.
        const info = vi.spyOn(user, 'getInfo').mockReturnValue({ ...user.getInfo()!, userhomepage: 3 });

        // The preference alone is not enough: without a tab for the courses, home remains the
        // landing page.
        expect(CoreNavigator.getLandingTabPage()).toBe('home');
        tabs.push({ page: MY_COURSES_PAGE });
        expect(CoreNavigator.getLandingTabPage()).toBe(MY_COURSES_PAGE);

        tabs.pop();
        info.mockRestore();
        await CoreSites.logout();
    });

    it('leaves nothing of what an account’s pages were given when that is removed', async () => {
        const siteId = await addAccount('ana');
        // Looks through the values and not the keys, so it finds the course under whatever name it
        // was stored.
        const getKept = () => Object.values(localStorage).filter(value => value.includes('Secret course'));
        await CoreNavigator.navigate('course/5', { params: { course: { name: 'Secret course' } } });
        // Without this check the empty list at the end could also mean that nothing was ever
        // stored.
        expect(getKept()).toHaveLength(1);

        CoreNavigator.followNavigations();
        await CoreSites.deleteSite(siteId);
        expect(getKept()).toEqual([]);
    });
});
