/*
 * Tests the page that signs a known account in again, against a test server and real account
 * storage. Each test starts with an account that has signed in and was then marked as logged out,
 * with the server one session further. `open` puts the parameters in the URL and renders the page,
 * and `logIn` submits its form. Navigation is mocked, so the tests check where the page wants to
 * go without going there.
 */
import { Component, type ComponentRef } from '@angular/core';
import { provideRouter } from '@angular/router';
import type { CoreSite } from '@core/classes/site/site';
import { CoreConstants } from '@core/constants';
import { KeyboardMock } from '@core/features/emulator/services/keyboard';
import { CoreKeyboard } from '@core/native/keyboard';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { Router } from '@core/singletons/angular';
import { CoreEvents } from '@core/singletons/events';
import { LOGIN_TYPES } from '@core/site-protocol/login';
import { useAccounts } from '../../../../../testing/unit/account';
import { render } from '../../../../../testing/unit/render';
import { CoreLoginHelper } from '../../services/login-helper';
import { CoreLoginReconnectPage } from './reconnect';

/**
 * Gives the router something to show for any URL. The tests render the page under test themselves
 * and need the router only for its parameters.
 */
@Component({ template: '' })
class AnyPage {}

describe('The page to sign in again', () => {
    const { app, server, signIn } = useAccounts([
        provideRouter([{ path: '**', component: AnyPage }]),
        { provide: CoreKeyboard, useExisting: KeyboardMock },
    ]);
    const unchecked = vi.fn();
    const goHome = vi.fn(async () => true);
    const navigate = vi.fn(async () => true);
    let site: CoreSite;
    let ref: ComponentRef<CoreLoginReconnectPage>;

    // The URL has to change first, since the page takes its parameters from the route. The page is
    // ready once the site's configuration has arrived.
    const open = async (params: Record<string, string> = {}): Promise<CoreLoginReconnectPage> => {
        await Router.navigateByUrl(`/login/reconnect?${new URLSearchParams({ siteId: site.getId(), ...params })}`);
        ref = render(app, CoreLoginReconnectPage);
        await vi.waitFor(() => expect(ref.instance.siteConfig).toBeDefined());

        return ref.instance;
    };
    const logIn = (page: CoreLoginReconnectPage, password: string): Promise<void> => {
        page.credForm.setValue({ password });

        return page.login(new Event('submit'));
    };

    // Registered once for the whole suite. `clearAllMocks` empties the record of calls before each
    // test.
    beforeAll(() => {
        CoreEvents.on(CoreEvents.LOGIN_SITE_UNCHECKED, ({ loginSuccessful, siteId }) =>
            unchecked(loginSuccessful, siteId),
        );
    });
    // The mocks are cleared before `signIn`, and the session is raised after it. If the account
    // signed in during session n, a new login gives the token of n + 1, so a test can tell it from
    // the old one.
    beforeEach(async () => {
        vi.clearAllMocks();
        vi.spyOn(CoreNavigator.instance, 'navigate').mockImplementation(navigate);
        vi.spyOn(CoreNavigator.instance, 'navigateToSiteHome').mockImplementation(goHome);
        server.publicConfig = {};
        site = await signIn();
        await CoreSites.setSiteLoggedOut(site.getId());
        server.session++;
    });
    afterEach(() => ref.destroy());

    it('gives the account its new token, and goes on to where the user was going', async () => {
        const page = await open({ redirectPath: 'course/5' });
        expect(page.siteInfo).toMatchObject({ fullname: 'Ana Lopes', siteName: 'Campus', loggedOut: true });
        await logIn(page, 'ana-password');

        expect(goHome).toHaveBeenCalledExactlyOnceWith({ siteId: site.getId(), params: { redirectPath: 'course/5' } });
        // The password must not stay in the form after a successful login.
        expect(page.credForm.value).toEqual({ password: '' });
        expect(await CoreSites.getSiteFromDB(site.getId())).toMatchObject({ token: `ana-token-${server.session}` });
        expect(CoreSites.isLoggedIn()).toBe(true);

        // Checked once the page is gone: by then exactly one event must have been sent, with
        // `true` for the successful login.
        ref.destroy();
        expect(unchecked).toHaveBeenCalledExactlyOnceWith(true, site.getId());
    });

    it('goes on to what turns out to need the session when the page is open already', async () => {
        const page = await open({ redirectPath: '/main/home/dashboard' });
        // Changes only the redirect while the same page stays rendered. The login has to follow
        // the newer `course/7` and not the path it was opened with.
        await Router.navigateByUrl(`/login/reconnect?siteId=${site.getId()}&redirectPath=course/7`);
        await logIn(page, 'ana-password');

        expect(goHome).toHaveBeenCalledExactlyOnceWith({ siteId: site.getId(), params: { redirectPath: 'course/7' } });
    });

    it('goes home when the user was going nowhere', async () => {
        await logIn(await open(), 'ana-password');

        expect(goHome).toHaveBeenCalledExactlyOnceWith({ siteId: site.getId(), params: undefined });
    });

    it('stays, and counts, after a wrong password', async () => {
        // Answers at once, so that no real dialog opens. After the failure the typed password
        // stays, so that the user can correct it.
        vi.spyOn(CoreDomUtils.instance, 'showErrorModal').mockResolvedValue(null);
        const page = await open();
        await logIn(page, 'typo');

        expect(page.reconnectAttempts).toBe(1);
        expect(page.credForm.value).toEqual({ password: 'typo' });
        expect(CoreSites.isLoggedIn()).toBe(false);
    });

    it('leaves the account when the user gives up with the Escape key', async () => {
        await open();
        // Sends the event from the page's host element, where a key press inside the page would
        // bubble to.
        const send = (type: string, key: string): unknown =>
            ref.location.nativeElement.dispatchEvent(new KeyboardEvent(type, { key }));

        // Another key pressed and released must not prepare the page for the lone release of
        // Escape that follows.
        send('keydown', 'a');
        send('keyup', 'a');
        // The key has closed a dialog, and goes up on the page.
        send('keyup', 'Escape');
        expect(CoreSites.getCurrentSite()).toBe(site);
        // Only a press and a release that both reach the page count as giving up. Leaving the
        // account takes a while, hence the wait.
        send('keydown', 'Escape');
        send('keyup', 'Escape');
        await vi.waitFor(() => expect(CoreSites.getCurrentSite()).toBeUndefined());

        expect(navigate).toHaveBeenCalledExactlyOnceWith('/login/sites', { reset: true });
        ref.destroy();
        expect(unchecked).toHaveBeenCalledExactlyOnceWith(false, site.getId());
    });

    // Both cases have the same server configuration, so the stored OAuth identifier alone decides:
    // without one `isBrowserSSO` is true, with `3` it is false.
    it.each([
        ['in the browser', undefined, true],
        ['by an identity provider', '3', false],
    ])('offers the browser for an account that signed in %s', async (_, oauthId, expected) => {
        server.publicConfig = { typeoflogin: LOGIN_TYPES.BROWSER, launchurl: 'https://launch.example' };
        // Set before the page opens, as the page judges the account while it loads.
        site.setOAuthId(oauthId);
        const openBrowser = vi
            .spyOn(CoreLoginHelper.instance, 'confirmAndOpenBrowserForSSOLogin')
            .mockResolvedValue(undefined);
        const page = await open({ urlToOpen: 'https://campus.example/mod' });

        expect(page.isBrowserSSO).toBe(expected);
        // Never by itself: the user may prefer another way.
        expect(openBrowser).not.toHaveBeenCalled();
        // Works in both cases, even where `isBrowserSSO` is false, and has to pass on the URL that
        // the user wanted to open.
        await page.openBrowserSSO();
        expect(openBrowser).toHaveBeenCalledWith(server.url, LOGIN_TYPES.BROWSER, undefined, 'https://launch.example', {
            urlToOpen: 'https://campus.example/mod',
        });
        // Puts the account back as it was, for the tests that follow.
        site.setOAuthId(undefined);
    });

    it('shows no icon of another way to sign in that can’t be loaded', async () => {
        server.publicConfig = {
            identityproviders: [
                { name: 'School', url: `${server.url}/auth/oauth2/login.php?id=1`, iconurl: 'data:image/png,gone' },
            ],
        };
        await open();

        // The browser reports the broken image later, so the icon isn't hidden right after
        // rendering.
        await vi.waitFor(() => {
            const icon = (ref.location.nativeElement as HTMLElement).querySelector('core-login-other-ways img');
            expect(icon).toHaveProperty('hidden', true);
        });
    });

    it('shows the site in place of the user where the app knows its sites', async () => {
        expect((await open()).showUserAvatar).toBe(true);
        // `open` replaces `ref`, and `afterEach` destroys only the last page, so the first one has
        // to go here.
        ref.destroy();

        CoreConstants.CONFIG.sites = [{ url: server.url }];
        expect((await open()).showUserAvatar).toBe(false);
        // The configuration is shared by all tests, so the list is emptied again.
        CoreConstants.CONFIG.sites = [];
    });

    it('leads back when the account is gone', async () => {
        const showError = vi.spyOn(CoreDomUtils.instance, 'showErrorModal').mockResolvedValue(null);
        // Doesn't use `open`, which waits for a site configuration that an unknown account can't
        // bring. The page has to show one error and go to the list of sites.
        await Router.navigateByUrl('/login/reconnect?siteId=gone');
        ref = render(app, CoreLoginReconnectPage);

        await vi.waitFor(() => expect(navigate).toHaveBeenCalledWith('/login/sites', { reset: true }));
        expect(showError).toHaveBeenCalledOnce();
    });
});
