/*
 * Tests the page for signing in against a fake network and a fake site. Each test opens the page
 * with parameters in the address, fills in the form, calls login() and then looks at the form, at
 * the requests and at the mocks for navigation, browser and messages. The page is rendered beside
 * the router and not by it, so tests destroy it themselves when they need to see what happens on
 * leaving. Tests change the site through server.publicConfig and the connection through
 * network.answer, and both are set back before each test.
 */
import { Component, type ComponentRef } from '@angular/core';
import { provideRouter } from '@angular/router';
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
import { CoreLoginCredentialsPage } from './credentials';

@Component({ template: '' })
class AnyPage {}

describe('The page for name and password', () => {
    const { app, network, server } = useAccounts([
        provideRouter([{ path: '**', component: AnyPage }]),
        { provide: CoreKeyboard, useExisting: KeyboardMock },
    ]);
    const events = vi.fn();
    const goHome = vi.fn(async () => true);
    const openBrowser = vi.fn(async () => undefined);
    const showError = vi.fn(async () => null);
    let ref: ComponentRef<CoreLoginCredentialsPage>;

    // Navigates before it renders, because the page reads its parameters from the current address.
    // The params are spread last, so a test can replace siteUrl too. It resolves when pageLoaded
    // is true, which also happens after a check that failed.
    const open = async (params: Record<string, string> = {}): Promise<CoreLoginCredentialsPage> => {
        const query = new URLSearchParams({ siteUrl: server.url, ...params });
        await Router.navigateByUrl(`/login/credentials?${query}`);
        ref = render(app, CoreLoginCredentialsPage);
        await vi.waitFor(() => expect(ref.instance.pageLoaded).toBe(true));

        return ref.instance;
    };
    // Resolves when login() is through, including its treatment of errors, so tests can look at
    // the form right afterwards.
    const signIn = (page: CoreLoginCredentialsPage, username = 'ana', password = 'ana-password'): Promise<void> => {
        page.credForm.setValue({ username, password });

        return page.login();
    };
    const asksForToken = (): boolean => network.requests.some(({ url }) => url.includes('/login/token.php'));

    // The listeners are added once for all tests. Added before each test, they would pile up, and
    // one event would be recorded several times.
    beforeAll(() => {
        CoreEvents.on(CoreEvents.LOGIN_SITE_CHECKED, () => events('checked'));
        CoreEvents.on(CoreEvents.LOGIN_SITE_UNCHECKED, ({ loginSuccessful, siteId }) =>
            events('unchecked', loginSuccessful, siteId),
        );
    });
    beforeEach(() => {
        // Forgets the calls of the test before. The mocks are shared by all tests, and many of
        // these count calls.
        vi.clearAllMocks();
        vi.spyOn(CoreNavigator.instance, 'navigateToSiteHome').mockImplementation(goHome);
        vi.spyOn(CoreLoginHelper.instance, 'confirmAndOpenBrowserForSSOLogin').mockImplementation(openBrowser);
        vi.spyOn(CoreDomUtils.instance, 'showErrorModal').mockImplementation(showError);
        server.publicConfig = {};
        network.answer = server.answer;
        network.requests = [];
    });
    afterEach(() => ref.destroy());

    it('signs people in, and takes them to where they were going', async () => {
        const page = await open({ urlToOpen: 'https://campus.example/course/view.php?id=2' });
        await signIn(page);

        expect(goHome).toHaveBeenCalledWith({
            params: { urlToOpen: 'https://campus.example/course/view.php?id=2' },
        });
        // The controls are nonNullable, so a reset gives empty strings and not null.
        expect(page.credForm.value).toEqual({ username: '', password: '' });

        // The second event comes from ngOnDestroy, so the page has to go before the calls are
        // compared.
        ref.destroy();
        expect(events.mock.calls).toEqual([['checked'], ['unchecked', true, CoreSites.getCurrentSiteId()]]);
    });

    it('keeps the username, and never the password, while the page is loaded anew', async () => {
        const { credForm } = await open();
        credForm.setValue({ username: 'ana', password: 'ana-password' });
        // This event makes the page store the name. Destroying the page alone stores nothing.
        window.dispatchEvent(new Event('pagehide'));
        ref.destroy();

        expect((await open()).credForm.value).toEqual({ username: 'ana', password: '' });
        ref.destroy();
        // The page opened before has removed the stored name when it read it, so this one starts
        // empty.
        expect((await open()).credForm.value).toEqual({ username: '', password: '' });
    });

    it("shows the site's instructions in the user's language only", async () => {
        server.publicConfig = {
            authinstructions:
                '<span lang="en" class="multilang">Ask</span><span lang="de" class="multilang">Frag</span>',
        };
        const { authInstructions } = await open();

        expect(authInstructions).toContain('Ask');
        expect(authInstructions).not.toContain('Frag');
    });

    it('tells the styles of the site once, and when it is left', async () => {
        const page = await open();
        // Makes login() check the site a second time. The configuration is then treated twice, but
        // the event may be heard only once.
        page.isBrowserSSO = true;
        await page.login();
        ref.destroy();

        expect(events.mock.calls).toEqual([['checked'], ['unchecked', false, undefined]]);
    });

    // The third column is what the form holds afterwards, the fourth how often the refusal was
    // counted. Only the wrong password counts, and only the password that must be changed is
    // cleared.
    it.each([
        ['a wrong password', 'invalidlogin', { username: 'ana', password: 'typo' }, 1],
        ['a password that must be changed', 'forcepasswordchangenotice', { username: 'ana', password: '' }, 0],
        ['an account to confirm', 'usernotconfirmed', { username: 'ana', password: 'typo' }, 0],
    ])('keeps what is of use after %s', async (_, errorcode, kept, attempts) => {
        const page = await open();
        // Leaves out what the helper does with the error, so that the test sees only what the page
        // does.
        vi.spyOn(CoreLoginHelper.instance, 'treatUserTokenError').mockImplementation(() => undefined);
        network.answer = () => ({ body: { error: 'No', errorcode } });
        await signIn(page, 'ana', 'typo');

        expect(page.credForm.value).toEqual(kept);
        expect(page.loginAttempts).toBe(attempts);
        expect(goHome).not.toHaveBeenCalled();
    });

    // Each row leaves out one of the two values. The message is a key for translation, which the
    // second argument tells showErrorModal.
    it.each([
        ['', 'learn', 'core.login.usernamerequired'],
        ['ana', '', 'core.login.passwordrequired'],
    ])('asks the site nothing with "%s" and "%s"', async (username, password, message) => {
        await signIn(await open(), username, password);

        expect(showError).toHaveBeenCalledExactlyOnceWith(message, true);
        expect(asksForToken()).toBe(false);
    });

    it('lets nobody in whose app is too old for the site', async () => {
        server.publicConfig = { tool_mobile_minimumversion: '99.0' };
        const tell = vi
            .spyOn(CoreDomUtils.instance, 'showAlert')
            .mockResolvedValue({ onWillDismiss: vi.fn() } as never);
        // Opening the page has failed at checkApplication, so siteChecked is still false. login()
        // checks again, fails again and returns before it asks for a token.
        await signIn(await open());

        expect(tell).toHaveBeenCalledWith('Please update the app', expect.stringContaining('99.0'));
        expect(asksForToken()).toBe(false);
    });

    it('looks for the site again when it could not be reached at first', async () => {
        // No answer at all stands for a site that can't be reached. pageLoaded still becomes true,
        // so open() resolves.
        network.answer = () => undefined;
        const page = await open();
        expect(showError).toHaveBeenCalled();

        network.answer = server.answer;
        // One call is enough: login() finds siteChecked false, checks the site, and calls itself
        // to sign in.
        await signIn(page);

        expect(goHome).toHaveBeenCalledOnce();
    });

    it('leads to the browser where the site wants that, and asks for no token itself', async () => {
        server.publicConfig = { typeoflogin: LOGIN_TYPES.BROWSER };
        const page = await open();
        // The first time comes from opening the page, the second from login(), which checks the
        // site again as long as isBrowserSSO is set.
        expect(openBrowser).toHaveBeenCalledOnce();

        await signIn(page);
        expect(openBrowser).toHaveBeenCalledTimes(2);
        expect(asksForToken()).toBe(false);
    });

    it('waits for the user where a QR code does as well as the browser', async () => {
        server.publicConfig = { typeoflogin: LOGIN_TYPES.BROWSER };
        vi.spyOn(CoreLoginHelper.instance, 'displayQRInCredentialsScreen').mockResolvedValue(true);
        const page = await open();
        // With a QR code on offer, the check on opening leaves the browser closed. The one from
        // login() isn't the first, and opens it.
        expect(openBrowser).not.toHaveBeenCalled();

        await page.login();
        expect(openBrowser).toHaveBeenCalledOnce();
    });

    // Both must hold: the site registers by email, and the feature isn't among the disabled ones.
    it.each([
        ['email', '', true],
        ['', '', false],
        ['email', 'CoreLoginEmailSignup', false],
    ])('offers to sign up with "%s" and without "%s"', async (registerauth, disabled, expected) => {
        server.publicConfig = { registerauth, tool_mobile_disabledfeatures: disabled };

        expect((await open()).canSignup).toBe(expected);
    });

    it('takes a click in the offer of help for a forgotten password only on its link', async () => {
        const forgotten = vi.spyOn(CoreLoginHelper.instance, 'forgottenPasswordClicked').mockResolvedValue();
        const page = await open();
        const text = document.createElement('p');
        text.innerHTML = 'You can <a href="#">choose a new password</a>.';
        // The listener sits on the paragraph, so a click on the link bubbles up to it with the
        // link as its target. That target is what tells the two clicks apart.
        text.addEventListener('click', event => page.exceededAttemptsClicked(event));

        text.click();
        expect(forgotten).not.toHaveBeenCalled();
        text.querySelector('a')?.click();
        expect(forgotten).toHaveBeenCalledOnce();
    });

    it('tries an address of plain http that way first', async () => {
        network.answer = () => undefined;
        // The page hands the scheme of the address to the check. For an https address it hands
        // over none.
        await open({ siteUrl: server.url.replace('https:', 'http:') });

        expect(network.requests[0].url).toMatch(/^http:/);
    });
});
