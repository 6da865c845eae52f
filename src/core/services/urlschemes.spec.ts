/*
 * Opens addresses of the app's own scheme and checks where the user ends up. Such an address
 * carries either the token of a sign-in in the browser, or a site with an optional user name,
 * token and page. Two fake sites answer the requests: the one the user is signed in to and another
 * that the addresses lead to. Navigation is stubbed, so the tests read the target from its
 * arguments, while questions appear as real alerts whose buttons are clicked.
 */
import { CoreWSError } from '@core/classes/errors/wserror';
import type { CoreSite } from '@core/classes/site/site';
import { LOGIN_TYPES } from '@core/site-protocol/login';
import { useAccounts } from '../../testing/unit/account';
import { FakeSite } from '../../testing/unit/fake-site';
import { CoreApp } from './app';
import { CoreNavigator } from './navigator';
import { agreeToSite } from './site-gate';
import { CoreSites } from './sites';
import { CoreCustomURLSchemes, type CoreCustomURLSchemesHandleError } from './urlschemes';
import { CoreURLSchemesSignIn } from './urlschemes/sign-in';

describe('CoreCustomURLSchemes', () => {
    // Takes the place of the browser sign-in. Every login type but APP needs the browser here, and
    // the tests decide what validating a token gives.
    const signInFeature = {
        isSSOLoginNeeded: (type: number) => type !== LOGIN_TYPES.APP,
        confirmAndOpenBrowserForSSOLogin: vi.fn(),
        validateBrowserSSOLogin: vi.fn(),
        getOAuthIdFromParams: ({ oauthsso }: { oauthsso?: string }) => oauthsso,
        treatUserTokenError: vi.fn(),
    };
    const { network, server, signIn } = useAccounts([{ provide: CoreURLSchemesSignIn, useValue: signInFeature }]);
    // One other site serves all tests, so whatever a test changes on it or stores for it has to be
    // undone.
    const other = new FakeSite(`https://${crypto.randomUUID()}.example`);
    other.session = 2;
    const host = other.url.replace('https://', '');
    const scheme = 'rirarodazuzu://';
    let site: CoreSite;

    const handle = (url: string) => CoreCustomURLSchemes.handleCustomURL(scheme + url);
    // Turns the expected error into a value to look at. When the address is handled without one,
    // the empty rejection fails the test, since the second callback doesn't catch what the first
    // one rejects.
    const fail = (url: string): Promise<CoreCustomURLSchemesHandleError> =>
        handle(url).then(
            () => Promise.reject(),
            error => error,
        );
    // Waits for a visible alert with this button, then until no alert is left in the page, so that
    // a later check doesn't find one that is still closing.
    const clickAlert = async (text: string) => {
        const button = await vi.waitUntil(() =>
            [...document.querySelectorAll<HTMLElement>('ion-alert:not(.overlay-hidden) button.alert-button')].find(
                ({ textContent }) => textContent!.trim() === text,
            ),
        );
        button.click();
        await vi.waitUntil(() => !document.querySelector('ion-alert'));
    };

    beforeEach(async () => {
        // Restoring gives spied methods their own code back; clearing empties the call lists of
        // the functions in signInFeature, which live as long as the whole suite.
        vi.restoreAllMocks();
        vi.clearAllMocks();
        // The user's own site is asked first, and the other one gets what that has no answer for.
        network.answer = request => server.answer(request) ?? other.answer(request);
        site = await signIn();
        // Forgets the requests of the sign-in above, so that a test can expect none at all.
        network.requests = [];
        vi.spyOn(CoreNavigator.instance, 'navigateToSiteHome').mockResolvedValue(true);
        vi.spyOn(CoreNavigator.instance, 'navigateToLoginCredentials').mockResolvedValue(true);
    });
    // Without this, accounts of the other site would outlive their test and break those that
    // expect none or exactly one.
    afterEach(async () => {
        await Promise.all((await CoreSites.getSitesIds()).map(id => CoreSites.deleteSite(id)));
    });

    // The options of the latest call, or undefined when nobody went to a site's home.
    const getHomeOptions = () => vi.mocked(CoreNavigator.instance.navigateToSiteHome).mock.lastCall?.[0];

    it('knows the addresses of its scheme', () => {
        // Upper and lower case don't matter, but the scheme must stand at the start and be
        // followed by both slashes.
        const urls = [`${scheme}x`, 'RiraroDazuzu://x', 'https://rirarodazuzu://x', 'rirarodazuzu:x', ''];

        expect(urls.map(url => CoreCustomURLSchemes.isCustomURL(url))).toEqual([true, true, false, false, false]);
    });

    describe('with the token of a sign-in in the browser', () => {
        // Travels in the address as Base64, and the sign-in gets it decoded but still in one
        // piece.
        const payload = 'signature:::token:::private';
        const url = `token=${btoa(payload)}`;
        // Makes a new object for each call. The oauthsso parameter is what marks the account as an
        // OAuth one.
        const answer = () => ({
            siteUrl: other.url,
            token: 'ana-token-2',
            privateToken: 'p',
            redirectPath: 'course/2',
            ssoUrlParams: { oauthsso: '3' },
        });

        // These endings can follow the token and must be cut off, or it would not decode to the
        // payload.
        it.each(['', '/', '#', '/#/'])('signs in and goes on where the user was (ending "%s")', async ending => {
            signInFeature.validateBrowserSSOLogin.mockResolvedValue(answer());
            await handle(url + ending);

            expect(signInFeature.validateBrowserSSOLogin).toHaveBeenCalledWith(payload);
            const current = CoreSites.getRequiredCurrentSite();
            expect(current).toMatchObject({ siteUrl: other.url, token: 'ana-token-2', privateToken: 'p' });
            expect(current.isOAuth()).toBe(true);
            expect(getHomeOptions()).toEqual({ siteId: current.getId(), params: { redirectPath: 'course/2' } });
            // The mark for a sign-in in progress must be gone once it has ended.
            expect(CoreApp.isSSOAuthenticationOngoing()).toBe(false);
        });

        it('silently drops the same token when it comes twice, and takes the next one after a failure', async () => {
            let reject!: (error: Error) => void;
            // Stays open until the test rejects it, so that the second address arrives while the
            // first is still being handled.
            signInFeature.validateBrowserSSOLogin.mockReturnValue(new Promise((_, fail) => (reject = fail)));
            const first = fail(url);
            const second = await fail(url);
            // Must show nothing, which the search for an alert below confirms. The token was
            // validated only once.
            CoreCustomURLSchemes.treatHandleCustomURLError(second);
            expect([second.error, signInFeature.validateBrowserSSOLogin.mock.calls.length]).toEqual(['Duplicated', 1]);
            reject(new Error('No launch data stored.'));
            expect((await first).message).toBe('No launch data stored.');
            expect(document.querySelector('ion-alert')).toBeNull();

            signInFeature.validateBrowserSSOLogin.mockResolvedValue(answer());
            // The very same address works now: a token is only a duplicate as long as its first
            // use hasn't failed.
            await handle(url);
            expect(CoreSites.getRequiredCurrentSite().getURL()).toBe(other.url);
        });

        it('keeps where the user was when the app has to start anew for the account', async () => {
            signInFeature.validateBrowserSSOLogin.mockResolvedValue(answer());
            // Takes away the stub set before each test, so that the real navigation runs here.
            vi.mocked(CoreNavigator.instance.navigateToSiteHome).mockRestore();
            const storeRedirect = vi.spyOn(CoreApp.instance, 'storeRedirect').mockReturnValue();
            CoreSites.restartsAfterLogout = true;
            await handle(url);
            // A plain field, which restoring the mocks doesn't reset, so it is put back by hand.
            CoreSites.restartsAfterLogout = false;

            const [siteId] = await CoreSites.getSiteIdsFromUrl(other.url);
            expect(storeRedirect).toHaveBeenCalledExactlyOnceWith(siteId, { redirectPath: 'course/2' });
        });

        it('leaves who is signed in where a page of theirs lets nobody go', async () => {
            signInFeature.validateBrowserSSOLogin.mockResolvedValue(answer());
            // Plays a page that refuses to be left. The address then fails without an alert, and
            // the account in use stays the current one.
            vi.spyOn(CoreNavigator.instance, 'leaveMainMenu').mockResolvedValue(false);
            CoreCustomURLSchemes.treatHandleCustomURLError(await fail(url));

            expect(CoreSites.getCurrentSite()).toBe(site);
            expect(document.querySelector('ion-alert')).toBeNull();
        });

        it('leaves the refusal of the token to the sign-in', async () => {
            signInFeature.validateBrowserSSOLogin.mockResolvedValue(answer());
            const refusal = { exception: 'e', errorcode: 'nopermission', message: 'No' };
            // Only the other site refuses; the user's own still answers as usual.
            network.answer = request =>
                request.url.startsWith(other.url) ? { body: refusal } : server.answer(request);
            const error = await fail(url);
            CoreCustomURLSchemes.treatHandleCustomURLError(error);

            // The error carries the kind of address it came from, and the sign-in is handed the
            // site and the refusal.
            expect(error.data).toMatchObject({ isSSOToken: true, isAuthenticationURL: true });
            expect(signInFeature.treatUserTokenError).toHaveBeenCalledWith(other.url, expect.any(CoreWSError));
            // The earlier account had been left before the token was refused, so nobody is signed
            // in now.
            expect(CoreSites.getCurrentSite()).toBeUndefined();
        });

        it('shows that the address is none when it is damaged', async () => {
            // Asterisks don't occur in Base64, so the token can't be decoded.
            CoreCustomURLSchemes.treatHandleCustomURLError(await fail('token=***'));
            const alert = await vi.waitUntil(() => document.querySelector('ion-alert'));
            expect(alert.textContent).toContain('This is not the address of a site.');
            // Closes the alert, which the next test would otherwise find.
            await clickAlert('OK');
        });
    });

    describe('with a site', () => {
        // The question comes in both cases: a link with a token must not bring in an account
        // without the user's consent.
        it.each([true, false])(
            'and a token, says whose account it opens and asks (signed in: %s)',
            async isSignedIn => {
                if (!isSignedIn) {
                    await CoreSites.logout();
                }
                const page = `${other.url}/view.php?id=2`;
                // The page has a question mark and a parameter of its own, and must come through
                // whole.
                const url = `${other.url}?token=bo-token-2&privateToken=p&redirect=${page}`;
                // Not awaited yet: the handling itself waits for the answer to the alert, so the
                // test would hang here.
                const refused = fail(url);
                const question = await vi.waitUntil(() => document.querySelector('ion-alert .alert-message'));
                // The link holds no name. It has to be learnt with the token before the user is
                // asked.
                expect(question.textContent).toContain(`as Bo Lind at ${host}`);
                await clickAlert('Cancel');
                await refused;
                // Refusing leaves no account behind.
                expect(await CoreSites.getSiteIdsFromUrl(other.url)).toEqual([]);

                const accepted = handle(url);
                await clickAlert('Sign in');
                await accepted;

                const [siteId] = await CoreSites.getSiteIdsFromUrl(other.url);
                expect(getHomeOptions()).toEqual({ siteId, params: { urlToOpen: page } });
                expect((await CoreSites.getSite(siteId)).getInfo()).toMatchObject({ username: 'bo' });
            },
        );

        it('never gives its token to the current site', async () => {
            await CoreSites.logout();
            const going = handle(`${host}?token=bo-token-2`);
            await clickAlert('Sign in');
            await going;

            // Makes sure that requests were sent at all, for otherwise the empty list below would
            // prove nothing.
            expect(network.requests.length).toBeGreaterThan(1);
            expect(network.requests.filter(({ url }) => url.startsWith(server.url))).toEqual([]);
            expect(await CoreSites.getSiteIdsFromUrl(other.url)).toHaveLength(1);
        });

        it('and the token of the current account, only goes there', async () => {
            // The token is the one in use already, so there is nothing to ask, neither the site
            // nor the user.
            await handle(`${server.url.replace('https://', '')}?token=${site.getToken()}`);

            expect(network.requests).toEqual([]);
            expect(getHomeOptions()).toEqual({ siteId: site.getId(), params: {} });
        });

        it('that the app knows, goes there', async () => {
            // An empty token counts as none, so the name before the @ picks the stored account.
            await handle(`ana@${server.url.replace('https://', '')}?token=`);
            expect(CoreNavigator.instance.navigateToSiteHome).toHaveBeenCalledOnce();

            // With bo signed in, the link that names ana means a change of accounts, which the
            // user has to confirm.
            await signIn('bo');
            const going = handle(`link=${server.url.replace('https://', 'https://ana@')}`);
            await clickAlert('OK');
            await going;
            expect(getHomeOptions()).toEqual({ siteId: site.getId(), params: {} });
        });

        it('that the app knows, opens a page of it that the app has no screen for', async () => {
            // Stubbed so that no browser opens; the call itself shows that the page was passed on
            // unchanged.
            const open = vi.spyOn(site, 'openInBrowserWithAutoLogin').mockResolvedValue();
            await handle(`link=${server.url}/local/unknown.php?id=1`);

            expect(open).toHaveBeenCalledWith(`${server.url}/local/unknown.php?id=1`);
        });

        it('that is new, asks before it leaves the current one', async () => {
            // Saying no ends in an error that shows no alert, and the account in use stays.
            const refused = fail(`eva@${host}?redirect=${other.url}/a.php`);
            await clickAlert('Cancel');
            CoreCustomURLSchemes.treatHandleCustomURLError(await refused);
            expect(document.querySelector('ion-alert')).toBeNull();
            expect(CoreSites.getCurrentSite()).toBe(site);

            const accepted = handle(`eva%40mail.example@${host}?redirect=${other.url}/a.php`);
            await clickAlert('OK');
            await accepted;
            // After the consent the old account is left, and the sign-in page gets the name, the
            // page to open and the settings of the site.
            expect(CoreSites.getCurrentSite()).toBeUndefined();
            expect(CoreNavigator.instance.navigateToLoginCredentials).toHaveBeenCalledExactlyOnceWith({
                siteUrl: other.url,
                username: 'eva@mail.example',
                urlToOpen: `${other.url}/a.php`,
                siteConfig: expect.objectContaining({ sitename: 'Campus' }),
            });
        });

        it('that is new and wants a browser, opens it', async () => {
            await CoreSites.logout();
            other.publicConfig = { typeoflogin: LOGIN_TYPES.BROWSER, launchurl: `${other.url}/launch.php` };
            const page = `${other.url}/a.php`;
            // The agreement is given beforehand, so the test has no question to answer.
            agreeToSite(other.url);
            await handle(`${host}?redirect=${page}`);

            // The page to open is handed to the browser sign-in, so that it isn't lost on the way.
            expect(signInFeature.confirmAndOpenBrowserForSSOLogin).toHaveBeenCalledExactlyOnceWith(
                other.url,
                LOGIN_TYPES.BROWSER,
                'orvela_mobile_app',
                `${other.url}/launch.php`,
                { urlToOpen: page },
            );
            // Gives the shared site its plain settings back.
            other.publicConfig = {};
        });
    });
});
