/*
 * Checks what the login helper decides, opens and tells the user, from the choice of a site to the
 * warning before leaving an account. The tests share one app with a fake network and a fake
 * browser, and beforeEach puts the configuration and the answers back. Functions that work without
 * signing in are answered from publicFunctions, most other requests by the shared server. Alerts
 * are real elements in the document: a test has to close those it causes, or the next one may find
 * them.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { Md5 } from 'ts-md5';
import type { SitePublicConfig } from '@core/classes/site/types';
import { type ConfiguredSite, CoreConstants } from '@core/constants';
import { CoreDevice } from '@core/native/device';
import { CoreInAppBrowser, type InAppBrowserEvent } from '@core/native/in-app-browser';
import { CoreConfig } from '@core/services/config';
import { CoreNavigator } from '@core/services/navigator';
import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import { CoreUtils } from '@core/services/utils/utils';
import { CoreEvents } from '@core/singletons/events';
import { LOGIN_TYPES } from '@core/site-protocol/login';
import { QR_CODE_TYPES } from '@core/site-protocol/qr-code';
import { LOAD_FEATURES } from '@core/utils/feature';
import { Subject } from 'rxjs';
import { useAccounts } from '../../../../testing/unit/account';
import type { FakeAnswer } from '../../../../testing/unit/network';
import { CoreLoginHelper } from './login-helper';
import { confirmBeingLockedOut } from './login-helper/session';
import { CoreSiteCounters } from './login-helper/types';

describe('CoreLoginHelper', () => {
    const counters = { getSiteCounter: vi.fn() };
    // Shared by all windows of the fake browser and handed out for any event name, so one "exit"
    // reaches everything that still listens.
    const browserClosed = new Subject<InAppBrowserEvent>();
    const browser = { create: vi.fn(() => ({ on: () => browserClosed, close: () => undefined })) };
    const { app, network, server, signIn } = useAccounts([
        {
            provide: LOAD_FEATURES,
            // The counters come in the way a feature brings its providers, through LOAD_FEATURES.
            useValue: async () => [makeEnvironmentProviders([{ provide: CoreSiteCounters, useValue: counters }])],
        },
        { provide: CoreInAppBrowser, useValue: browser },
    ]);
    const { CONFIG } = CoreConstants;
    // A shallow copy: the lists inside are shared with CONFIG, so tests replace them instead of
    // changing them.
    const usualConfig = { ...CONFIG };
    /** What the site answers to those who haven't signed in. */
    let publicFunctions: Record<string, (args: Record<string, string>) => unknown> = {};

    // Replaces the whole list; without arguments no site is configured.
    const setSites = (...sites: Partial<ConfiguredSite>[]): void => {
        CONFIG.sites = sites as ConfiguredSite[];
    };
    // The form of a failed call. Its error flag also tells the fake network below to pass it on
    // without wrapping it.
    const refusal = (errorcode: string): object => ({ error: true, exception: { errorcode, message: errorcode } });

    beforeEach(() => {
        vi.restoreAllMocks();
        Object.assign(CONFIG, usualConfig);
        setSites();
        publicFunctions = {};
        network.answer = (request): FakeAnswer | undefined => {
            // The called function is named in the address: "?info=core_x" gives "core_x", and an
            // address without it gives empty text.
            const name = /[?&]info=(\w+)/.exec(request.url)?.[1] ?? '';
            // Takes the arguments of the first call in the body; the default covers a body with
            // none.
            const [{ args } = { args: {} }] = Object.values(request.body) as unknown as {
                args: Record<string, string>;
            }[];

            // A function that the test hasn't set is unknown to the site, hence "invalidrecord".
            // The public configuration and requests that name no function go to the shared server.
            if (!publicFunctions[name]) {
                return name && name !== 'tool_mobile_get_public_config'
                    ? { body: [refusal('invalidrecord')] }
                    : server.answer(request);
            }

            const answer = publicFunctions[name](args) as { error?: boolean };

            // Answers come as a list with one entry per call. Plain data is wrapped as a success,
            // a refusal goes in as it is.
            return { body: [answer.error ? answer : { error: false, data: answer }] };
        };
    });

    /** The text of the open alert. */
    const getAlert = (): Promise<HTMLIonAlertElement> =>
        vi.waitUntil(() => document.querySelector<HTMLIonAlertElement>('ion-alert:not(.overlay-hidden)'));
    // Reads the text before clicking, then waits until the alert has left the document. Otherwise
    // the next getAlert could find the old one.
    const answerAlert = async (buttonText: string): Promise<string> => {
        const alert = await getAlert();
        const text = alert.textContent ?? '';
        const button = [...alert.querySelectorAll<HTMLElement>('.alert-button')].find(
            ({ textContent }) => textContent?.trim() === buttonText,
        );

        // Passing the text along makes a failure show which alert was open instead.
        expect(button, text).toBeDefined();
        button!.click();
        await vi.waitUntil(() => !alert.isConnected);

        return text;
    };

    describe('sites', () => {
        const school = { url: 'https://school.example/learn' };

        // Protocol, letter case and a slash at the end make no difference, but another path does.
        // A list with nothing but a staging site allows any address, like an empty one. With the
        // finder, "campus.com" is refused because just "campus.org" is found, unless asking is
        // turned off.
        it.each([
            { sites: [school], url: 'http://SCHOOL.example/learn/', allowed: true },
            { sites: [school], url: 'https://school.example/other', allowed: false },
            { sites: [{ ...school, staging: true }], url: 'https://any.example', allowed: true },
            { sites: [], url: 'https://any.example', allowed: true },
            { sites: [], url: 'https://campus.org/', finder: true, allowed: true },
            { sites: [], url: 'https://campus.com/', finder: true, allowed: false },
            { sites: [], url: 'https://campus.com/', finder: true, ask: false, allowed: true },
        ])('allow $url: $allowed (finder: $finder, asked: $ask)', async ({ sites, url, finder, ask, allowed }) => {
            setSites(...sites);
            // Without finder this assigns undefined, which Object.assign ignores.
            Object.assign(CONFIG, finder && { multisitesdisplay: 'sitefinder', onlyallowlistedsites: true });
            const find = vi
                .spyOn(CoreSites.instance, 'findSites')
                .mockImplementation(async search =>
                    search === 'campus' ? [{ url: 'https://campus.org', name: '' }] : [],
                );

            expect(await CoreLoginHelper.isSiteUrlAllowed(url, ask)).toBe(allowed);
            // Also proves that a configured list, or ask set to false, costs no search.
            expect(find).toHaveBeenCalledTimes(finder && ask !== false ? 1 : 0);
        });

        it('lead to the form of a single one, else to the choice', async () => {
            // The staging site doesn't count, which leaves a single one and leads straight to its
            // form.
            setSites(school, { url: 'https://test.example', staging: true });
            expect(await CoreLoginHelper.getAddSiteRouteInfo(true)).toEqual([
                '/login/credentials',
                { siteUrl: school.url },
            ]);

            // With two real sites there is something to choose, and the wish for the keyboard goes
            // along.
            setSites(school, { url: 'https://second.example' });
            expect(await CoreLoginHelper.getAddSiteRouteInfo(true)).toEqual(['/login/site', { showKeyboard: true }]);
        });
    });

    it('offers the identity providers that are the site’s own and switched on', () => {
        const url = (id: number, root = 'https://school.example'): string => `${root}/auth/oauth2/login.php?id=${id}`;
        // Provider 1 fits httpswwwroot although wwwroot has the other protocol. Provider 7 is
        // switched off by name, 2 belongs to another host, and one has no address at all, so 1 and
        // 3 remain.
        const config = {
            wwwroot: 'http://school.example',
            httpswwwroot: 'https://school.example/',
            identityproviders: [
                { url: url(1) },
                { url: url(7) },
                { url: url(2, 'https://evil.example') },
                {},
                { url: url(3) },
            ],
            tool_mobile_disabledfeatures: 'NoDelegate_IdentityProvider_7,$zqLoginEmailSignup',
        } as SitePublicConfig;

        expect(CoreLoginHelper.getValidIdentityProviders(config)).toEqual([{ url: url(1) }, { url: url(3) }]);
        // The general name switches all of them off at once, whatever the single entries say.
        expect(CoreLoginHelper.getValidIdentityProviders(config, 'NoDelegate_IdentityProviders')).toEqual([]);
        expect(CoreLoginHelper.isEmailSignupDisabled(config)).toBe(true);
        expect(CoreLoginHelper.isForgottenPasswordDisabled(config)).toBe(false);
    });

    it('lists the accounts by site, and keeps the list right when one is deleted', async () => {
        const addAccount = (id: string, siteUrl: string, fullname: string): Promise<void> =>
            CoreSites.addSite(id, siteUrl, 'token', { sitename: siteUrl.slice(8), fullname } as never);
        await addAccount('a1', 'https://a.example', 'Ana');
        await addAccount('a2', 'https://a.example', 'Bo');
        await addAccount('b1', 'https://b.example', 'Ana');
        await addAccount('b2', 'https://b.example', 'Bo');
        await addAccount('c1', 'https://c.example', 'Ana');
        // Three kinds of answers: b1 fails, b2 has 5 and the rest have nothing to count.
        counters.getSiteCounter.mockImplementation((id: string) =>
            id === 'b1' ? Promise.reject() : id === 'b2' ? 5 : null,
        );

        const list = await CoreLoginHelper.getAccountsList('a1');
        // Reads the list anew at each call, with the accounts of the current site as the first
        // group.
        const getIds = (): unknown => [list.sameSite, ...list.otherSites].map(site => site.map(({ id }) => id));

        expect(list).toMatchObject({ currentSite: { id: 'a1' }, count: 5 });
        expect(getIds()).toEqual([['a2'], ['b1', 'b2'], ['c1']]);
        // The failed counter of b1 becomes 0 instead of spoiling the whole list.
        expect(list.otherSites[0].map(({ badge }) => badge)).toEqual([0, 5]);
        // Without a current account nothing is on the same site, yet all 5 are counted.
        expect(await CoreLoginHelper.getAccountsList()).toMatchObject({ sameSite: [], count: 5 });

        // Held on its own because deleting c1 takes the whole group out of the list. The array
        // that the screen still shows must keep its entry.
        const listOnScreen = list.otherSites[1];
        await CoreLoginHelper.deleteAccountFromList(list, listOnScreen[0]);
        expect(listOnScreen).toHaveLength(1);
        await CoreLoginHelper.deleteAccountFromList(list, list.sameSite[0]);
        expect(getIds()).toEqual([[], ['b1', 'b2']]);
        // Two of the 5 are gone, c1 and a2; the next line makes sure that they have left the
        // storage too.
        expect(list.count).toBe(3);
        expect((await CoreSites.getSitesIds()).sort()).toEqual(['a1', 'b1', 'b2']);
    });

    describe('a sign-in in the browser', () => {
        const siteUrl = 'https://school.example';
        // Starts a sign-in and returns the passport from its address, which a test needs to sign
        // an answer.
        const launch = (redirectData = {}, extra?: Record<string, unknown>): string => {
            const url = CoreLoginHelper.prepareForSSOLogin(siteUrl, undefined, undefined, redirectData, extra);

            return /passport=([^&]+)/.exec(url)![1];
        };
        // The signature is the MD5 of address and passport put together. An answer is this
        // signature, the token and, if there is one, the private token, with ":::" between them.
        const sign = (url: string, passport: string): string => Md5.hashStr(url + passport);

        it('begins at the site’s launch page', () => {
            // The exponent is allowed for because JavaScript writes very small numbers like 5e-7.
            const passport =
                /^https:\/\/school\.example\/admin\/tool\/mobile\/launch\.php\?service=orvela_mobile_app&passport=(\d+(?:\.\d+)?(?:e-\d+)?)&urlscheme=rirarodazuzu&oauthsso=3$/;
            // The empty texts fall back to the usual launch page and service. Of the extra
            // parameters just oauthsso reaches the address; an object and undefined are left out.
            const url = CoreLoginHelper.prepareForSSOLogin(
                siteUrl,
                '',
                '',
                {},
                { oauthsso: 3, other: {}, none: undefined },
            );

            expect(url).toMatch(passport);
            expect(Number(passport.exec(url)![1])).toBeLessThan(1000);
        });

        it('counts once, also for the other protocol of the site, and leads on', async () => {
            // Launched for https but signed for http: the helper has to try both protocols, and
            // the one that fits becomes the address of the result.
            const answer = `${sign('http://school.example', launch({ redirectPath: 'course/5' }, { oauthsso: '3' }))}:::T:::P`;

            expect(await CoreLoginHelper.validateBrowserSSOLogin(answer)).toEqual({
                siteUrl: 'http://school.example',
                token: 'T',
                privateToken: 'P',
                redirectPath: 'course/5',
                ssoUrlParams: { oauthsso: '3' },
            });
            // The first answer used the launch data up, so the same answer can't sign in twice.
            await expect(CoreLoginHelper.validateBrowserSSOLogin(answer)).rejects.toThrow('No launch data stored.');
        });

        it.each([
            ['another site', (passport: string) => sign('https://other.example', passport)],
            ['another launch', () => sign(siteUrl, '12.5')],
            ['upper case', (passport: string) => sign(siteUrl, passport).toUpperCase()],
        ])('is refused when the signature is of %s', async (_, getSignature) => {
            // Each row launches for itself and then spoils one part of the signature: the address,
            // the passport or the letter case.
            const passport = launch();

            await expect(CoreLoginHelper.validateBrowserSSOLogin(`${getSignature(passport)}:::T`)).rejects.toThrow(
                'Something unexpected went wrong',
            );
            // A second guess finds nothing.
            await expect(CoreLoginHelper.validateBrowserSSOLogin(`${sign(siteUrl, passport)}:::T`)).rejects.toThrow();
        });

        it('closes the app only when the answer will be understood', async () => {
            const steps: string[] = [];
            const { CoreApp } = await import('@core/services/app');
            // Bound before the spy replaces it; otherwise the mock would end up calling itself.
            const set = CoreConfig.instance.set.bind(CoreConfig.instance);
            vi.spyOn(CoreUtils.instance, 'openInBrowser').mockImplementation(async () => void steps.push('open'));
            vi.spyOn(CoreApp.instance, 'closeApp').mockImplementation(() => void steps.push('close'));
            vi.spyOn(CoreConfig.instance, 'set').mockImplementation(async (name, value) => {
                // Storing is made slow on purpose. If the app were closed without waiting for it,
                // "close" would come before "stored" and the order below would fail.
                await CoreUtils.wait(50);
                await set(name, value);
                steps.push('stored');
            });
            const provider = { name: '', iconurl: '', url: `${siteUrl}/auth/oauth2/login.php?id=3` };

            // The site's bare address names no provider, so nothing opens and the answer is false.
            expect(CoreLoginHelper.openBrowserForOAuthLogin(siteUrl, { ...provider, url: siteUrl })).toBe(false);
            expect(CoreLoginHelper.openBrowserForOAuthLogin(siteUrl, provider)).toBe(true);
            await vi.waitUntil(() => steps.length === 3);
            expect(steps).toEqual(['open', 'stored', 'close']);

            // Desktop browsers can't hand the address over.
            expect((await getAlert()).querySelector('input')).not.toBeNull();
            // Closes the dialog that asks for the address, so that no later test comes across it.
            await answerAlert('Cancel');
        });

        it('asks before the user leaves the app, and only then', async () => {
            const open = vi.spyOn(CoreUtils.instance, 'openInBrowser').mockResolvedValue();
            // Not awaited, because it doesn't go on until the alert is answered.
            void CoreLoginHelper.confirmAndOpenBrowserForSSOLogin(siteUrl, LOGIN_TYPES.BROWSER);
            await answerAlert('Cancel');
            expect(open).not.toHaveBeenCalled();

            // The text "false" must not count as true, so the question stays. The embedded browser
            // needs none, as the user doesn't leave the app.
            CONFIG.skipssoconfirmation = 'false' as never;
            expect(CoreLoginHelper.shouldShowSSOConfirm(LOGIN_TYPES.BROWSER)).toBe(true);
            expect(CoreLoginHelper.shouldShowSSOConfirm(LOGIN_TYPES.EMBEDDED_BROWSER)).toBe(false);
            CONFIG.skipssoconfirmation = true;
            expect(CoreLoginHelper.shouldShowSSOConfirm(LOGIN_TYPES.BROWSER)).toBe(false);
        });
    });

    it('leaves the account when the browser inside of a phone’s app is closed without signing in', async () => {
        const siteId = (await signIn()).getId();
        const device = app.injector.get(CoreDevice);
        // Pretends that the reconnect page is open; the test later checks that the helper asked
        // for just that page.
        const isCurrent = vi.spyOn(CoreNavigator.instance, 'isCurrent').mockReturnValue(true);
        Object.assign(device, { platform: 'android' });
        await CoreSites.setSiteLoggedOut(siteId);

        try {
            // A page of the site that the user wanted to read, and then the one for signing in.
            CoreLoginHelper.openForgottenPassword(server.url);
            // Closing a page that has nothing to do with signing in must leave the account open.
            browserClosed.next({ type: 'exit' });
            expect(CoreSites.getCurrentSiteId()).toBe(siteId);

            CoreLoginHelper.openBrowserForSSOLogin(server.url, LOGIN_TYPES.EMBEDDED_BROWSER);
            browserClosed.next({ type: 'exit' });
            expect(isCurrent).toHaveBeenCalledWith('/login/reconnect');
            // Empty text means that no account is current any more.
            expect(CoreSites.getCurrentSiteId()).toBe('');
        } finally {
            // The device object is shared by all tests, so its platform is put back even when an
            // expectation fails.
            Object.assign(device, { platform: 'browser' });
        }
    });

    it('sends people to one page of the site at a time, and tells when they are back', async () => {
        const siteId = (await signIn()).getId();
        const isBack = vi.fn();
        CoreEvents.on(CoreEvents.COMPLETE_REQUIRED_PROFILE_DATA_FINISHED, isBack, siteId);
        // Windows opened by earlier tests would otherwise be counted here.
        browser.create.mockClear();

        // Three visits at the same moment: one for an account that isn't current, and two for the
        // same account. Just one window may come of them.
        const visits = ['other-account', siteId, siteId].map(id =>
            CoreLoginHelper.openInAppForEdit(id, '/user/edit.php'),
        );
        await vi.waitFor(() => expect(browser.create).toHaveBeenCalled());
        // A further visit resolves at once while the window is open, without opening another or
        // reporting a return.
        await CoreLoginHelper.openInAppForEdit(siteId, '/user/edit.php');
        expect(isBack).not.toHaveBeenCalled();

        // Ends the waiting as if the user were back, which lets the first visits finish and sends
        // the event once.
        CoreLoginHelper.stopWaitingForBrowser();
        await Promise.all(visits);
        expect(browser.create).toHaveBeenCalledOnce();
        expect(isBack).toHaveBeenCalledExactlyOnceWith({ siteId, path: '/user/edit.php' });
    });

    describe('an account that isn’t confirmed', () => {
        const error = { errorcode: 'usernotconfirmed', message: 'Not confirmed' };
        const name = 'core_auth_resend_confirmation_email';

        it('gets the message again where the site can send it', async () => {
            const sent = vi.fn(() => ({ status: true, warnings: [] }));
            // A call without a username is refused for its parameters and left out of the count,
            // so sent stands for real messages alone.
            publicFunctions[name] = args => (args.username ? sent() : refusal('invalidparameter'));
            CoreLoginHelper.treatUserTokenError(server.url, error, 'ana', 'secret');

            await answerAlert('Send it again');
            expect(await answerAlert('OK')).toContain('on its way');
            expect(sent).toHaveBeenCalledOnce();

            // The site now declines, and its warning has to reach the user in place of the good
            // news.
            sent.mockReturnValue({ status: false, warnings: [{ message: 'Too often' }] as never });
            CoreLoginHelper.treatUserTokenError(server.url, error, 'ana', 'secret');
            await answerAlert('Send it again');
            expect(await answerAlert('OK')).toContain('Too often');
        });

        // In the first row the site doesn't know the function, as publicFunctions is empty. In the
        // second there is no username to send a message for.
        it.each([
            ['the site can’t', 'ana'],
            ['nobody typed a password', undefined],
        ])('is only told about when %s', async (_, username) => {
            CoreLoginHelper.treatUserTokenError(server.url, error, username, username);

            expect(await answerAlert('OK')).not.toContain('again');
        });
    });

    it('leads to the site for a forced change of the password', async () => {
        const error = { errorcode: 'forcepasswordchangenotice', message: 'Change it first' };
        CoreLoginHelper.treatUserTokenError(server.url, error);

        expect(await answerAlert('Open in browser')).toContain('Change it first');
        // The window opens some time after the alert has gone, hence the waiting.
        await vi.waitFor(() =>
            expect(browser.create).toHaveBeenLastCalledWith(
                `${server.url}/login/change_password.php`,
                expect.anything(),
                expect.anything(),
            ),
        );
    });

    describe('a forgotten password', () => {
        const name = 'core_auth_request_password_reset';

        // The error code decides: "invalidparameter" shows that the function exists, so the app
        // opens its own page. "invalidrecord" means that it is unknown, and the site's page opens
        // in the browser.
        it.each([
            ['the app, when the site knows the function', 'invalidparameter', true],
            ['the site, when it doesn’t', 'invalidrecord', false],
        ])('is a matter of %s', async (_, errorcode, isOwnPage) => {
            const navigate = vi.spyOn(CoreNavigator.instance, 'navigate').mockResolvedValue(true);
            browser.create.mockClear();
            publicFunctions[name] = () => refusal(errorcode);
            await CoreLoginHelper.forgottenPasswordClicked(server.url, 'ana');

            expect(navigate).toHaveBeenCalledTimes(isOwnPage ? 1 : 0);
            expect(browser.create).toHaveBeenCalledTimes(isOwnPage ? 0 : 1);
        });

        it('is remembered for an hour', async () => {
            const start = Date.now();
            // Fixes the clock, so that the hour can be tested to the exact end.
            const now = vi.spyOn(Date, 'now').mockReturnValue(start);
            await CoreLoginHelper.passwordResetRequested('https://a.example');
            now.mockReturnValue(start + 59 * 60_000);
            await CoreLoginHelper.passwordResetRequested('https://b.example');
            expect(await CoreLoginHelper.wasPasswordResetRequestedRecently('https://a.example')).toBe(true);

            // Now a.example's request is exactly 60 minutes old and no longer recent, while
            // b.example's is 1 minute old. That is why the cleaning up keeps just the second.
            now.mockReturnValue(start + 60 * 60_000);
            expect(await CoreLoginHelper.wasPasswordResetRequestedRecently('https://a.example')).toBe(false);
            await CoreLoginHelper.cleanUpPasswordResets();
            expect(Object.keys(await CoreLoginHelper.getPasswordResets())).toEqual(['https://b.example']);
        });
    });

    describe('the site’s policy', () => {
        it('is what the site says to people who sign up, when it refuses its settings', async () => {
            const siteId = (await signIn()).getId();
            // An empty policy is an answer: there is none, and the one from the sign-up settings
            // must not take its place.
            server.settings = { sitepolicy: '' };
            publicFunctions.auth_email_get_signup_settings = () => ({ sitepolicy: 'https://school.example/policy' });
            await expect(CoreLoginHelper.getSitePolicy(siteId)).rejects.toThrow('Cannot retrieve site policy');

            // Here the setting is missing altogether, so the sign-up settings are asked instead.
            server.settings = {};
            expect(await CoreLoginHelper.getSitePolicy(siteId)).toBe('https://school.example/policy');
        });

        // A false status isn't yet a refusal: "alreadyagreed" counts as success. Other warnings
        // give their message, and without any warning a general one is used.
        it.each([
            ['agreed', { status: true, warnings: [] }, undefined],
            ['agreed before', { status: false, warnings: [{ warningcode: 'alreadyagreed', message: '' }] }, undefined],
            ['refused', { status: false, warnings: [{ warningcode: 'x', message: 'Not you' }] }, 'Not you'],
            ['unclear', { status: false, warnings: [] }, 'Cannot agree site policy'],
        ])('is accepted unless the site refuses: %s', async (_, answer, problem) => {
            server.functions.core_user_agree_site_policy = () => answer;
            const accepted = CoreLoginHelper.acceptSitePolicy((await signIn()).getId());

            await (problem ? expect(accepted).rejects.toThrow(problem) : expect(accepted).resolves.toBeUndefined());
        });
    });

    it('links to a new password in the text after too many attempts', () => {
        const show = (...args: [boolean, boolean]): string => {
            const element = document.createElement('div');
            // Angular keeps the text of trusted HTML in this field. Reading it here allows a look
            // at the link without rendering a component.
            element.innerHTML = String(
                (CoreLoginHelper.buildExceededAttemptsHTML(...args) as Record<string, string>)
                    .changingThisBreaksApplicationSecurity,
            );

            return element.querySelector('a[role=button]')?.textContent ?? '';
        };

        expect(show(true, true)).toBe('choose a new password');
        expect(show(false, true)).toBe('choose a new password');
        // Without the link a plain string is enough, and with neither flag there is nothing to
        // show.
        expect(CoreLoginHelper.buildExceededAttemptsHTML(true, false)).toEqual(expect.any(String));
        expect(CoreLoginHelper.buildExceededAttemptsHTML(false, false)).toBeNull();
    });

    it('sorts the fields of the sign-up form by category', () => {
        const field = (id: number, categoryid?: number, signup = 1): object => ({
            id,
            categoryid,
            signup,
            categoryname: `C${categoryid}`,
        });
        // Field 4 isn't meant for signing up and field 5 has no category, so both drop out.
        // Category 2 comes before 5 although 5 appears first, and within 5 the fields 1 and 3 keep
        // their order.
        const fields = [field(1, 5), field(2, 2), field(3, 5), field(4, 2, 0), field(5)];

        expect(CoreLoginHelper.formatProfileFieldsForSignup(fields)).toEqual([
            { id: 2, name: 'C2', fields: [fields[1]] },
            { id: 5, name: 'C5', fields: [fields[0], fields[2]] },
        ]);
    });

    // Scanning has to be possible at all, and a code of type URL is no help here. Two sites speak
    // against the offer unless the setting is true; with one site, a setting of false still
    // withdraws it.
    it.each([
        { scan: false, sites: 1, type: undefined, offered: false },
        { scan: true, sites: 1, type: undefined, offered: true },
        { scan: true, sites: 1, type: '2', offered: true },
        { scan: true, sites: 1, type: QR_CODE_TYPES.URL, offered: false },
        { scan: true, sites: 2, type: QR_CODE_TYPES.LOGIN, offered: false },
        { scan: true, sites: 2, type: QR_CODE_TYPES.LOGIN, setting: true, offered: true },
        { scan: true, sites: 1, type: QR_CODE_TYPES.LOGIN, setting: false, offered: false },
    ])('offers to scan a code beside name and password: $offered ($scan, $sites, $type, $setting)', async row => {
        vi.spyOn(CoreUtils.instance, 'canScanQR').mockReturnValue(row.scan);
        setSites(...Array.from({ length: row.sites }, (_, index) => ({ url: `https://${index}.example` })));
        CONFIG.displayqroncredentialscreen = row.setting;

        expect(await CoreLoginHelper.displayQRInCredentialsScreen(row.type)).toBe(row.offered);
    });

    // A plain address names a site but signs nobody in, and another scheme belongs to another app;
    // each gets its own message.
    it.each([
        ['https://school.example', "This code doesn't sign you in"],
        ['mailto:ana@school.example', 'meant for another app: mailto:ana@school.example'],
    ])('says why the code %s is no way in', async (text, message) => {
        vi.spyOn(CoreUtils.instance, 'scanQR').mockResolvedValue(text);
        await CoreLoginHelper.scanQR();

        expect(await answerAlert('OK')).toContain(message);
    });

    // Offline, either a forced logout or a deliberate one is enough for the warning. Online there
    // is none, as signing in again is possible.
    it.each([
        { isOnline: false, forcelogout: '1', isLogout: false, isWarned: true },
        { isOnline: false, forcelogout: '0', isLogout: true, isWarned: true },
        { isOnline: false, forcelogout: '0', isLogout: false, isWarned: false },
        { isOnline: true, forcelogout: '1', isLogout: false, isWarned: false },
    ])('warns before leaving an account locks it: %j', async ({ isOnline, forcelogout, isLogout, isWarned }) => {
        (await signIn()).setConfig({ tool_mobile_forcelogout: forcelogout });
        vi.spyOn(CoreNetwork.instance, 'isOnline').mockReturnValue(isOnline);

        // Kept as a promise, because it may wait for the alert that is answered next.
        const mayLeave = confirmBeingLockedOut(isLogout);
        if (isWarned) {
            expect(await answerAlert('Cancel')).toContain('You are offline');
        }

        // Cancel means staying, so the result is false after a warning and true when nothing was
        // asked.
        expect(await mayLeave).toBe(!isWarned);
    });
});
