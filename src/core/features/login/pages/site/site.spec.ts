/*
 * Runs the page that takes a site's address against a test server, with navigation, error dialogs
 * and alerts replaced by mocks that record what the page asked for. Each test sets the app's
 * configuration or the server's answers first, then opens the page and calls its methods directly.
 * The configuration, the network and the mocks are shared between tests, so they are reset before
 * each one, and what a test changes beyond that it puts back itself.
 */
import { Component, type ComponentRef } from '@angular/core';
import { provideRouter } from '@angular/router';
import { CoreLoginError } from '@core/classes/errors/loginerror';
import { CoreUserGuestSupportConfig } from '@core/classes/support/guest-support-config';
import { CoreUserNullSupportConfig } from '@core/classes/support/null-support-config';
import { CoreConstants } from '@core/constants';
import { KeyboardMock } from '@core/features/emulator/services/keyboard';
import { CoreKeyboard } from '@core/native/keyboard';
import { CoreNavigator } from '@core/services/navigator';
import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import type { SiteFinderEntry } from '@core/services/sites/types';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreUtils } from '@core/services/utils/utils';
import { Router } from '@core/singletons/angular';
import { LOGIN_TYPES } from '@core/site-protocol/login';
import { useAccounts } from '../../../../../testing/unit/account';
import { render } from '../../../../../testing/unit/render';
import { EXAMPLE_HOST } from '../../services/example-site';
import { CoreLoginHelper } from '../../services/login-helper';
import { showConnectionProblem } from './connection-problem';
import { CoreLoginSitePage } from './site';

/**
 * Stands behind the catch-all route, so the router accepts whatever address a test goes to.
 */
@Component({ template: '' })
class AnyPage {}

describe('The page for the address of a site', () => {
    const { app, network, server } = useAccounts([
        provideRouter([{ path: '**', component: AnyPage }]),
        { provide: CoreKeyboard, useExisting: KeyboardMock },
    ]);
    // These mocks are created once for the whole suite, so their calls have to be cleared before
    // each test.
    const navigate = vi.fn(async () => true);
    const showError = vi.fn(async () => null);
    // A bare element without the container for details, so a test that wants to see those has to
    // supply its own alert.
    const showAlert = vi.fn(async () => document.createElement('ion-alert') as HTMLIonAlertElement);
    const goHome = vi.fn(async () => true);
    let ref: ComponentRef<CoreLoginSitePage>;

    // Waits for siteForm, which isn't there right after rendering. Configuration that the page
    // should start with must be set before this call.
    const open = async (): Promise<CoreLoginSitePage> => {
        ref = render(app, CoreLoginSitePage);
        await vi.waitFor(() => expect(ref.instance.siteForm).toBeDefined());

        return ref.instance;
    };
    const getHosts = (): string[] => network.requests.map(({ url }) => new URL(url).host);

    beforeEach(() => {
        vi.clearAllMocks();
        vi.spyOn(CoreNavigator.instance, 'navigate').mockImplementation(navigate);
        vi.spyOn(CoreNavigator.instance, 'navigateToSiteHome').mockImplementation(goHome);
        vi.spyOn(CoreDomUtils.instance, 'showErrorModal').mockImplementation(showError);
        vi.spyOn(CoreDomUtils.instance, 'showAlertWithOptions').mockImplementation(showAlert);
        // Three defaults for each test: no onboarding, no sites of the app's own, and one demo
        // account, 'me', which points to the test server.
        CoreConstants.CONFIG.enableonboarding = false;
        CoreConstants.CONFIG.sites = [];
        CoreConstants.CONFIG.demo_sites = { me: { url: server.url, username: 'ana', password: 'ana-password' } };
        server.publicConfig = {};
        // Emptied so that tests which expect no request see only their own.
        network.requests = [];
    });
    afterEach(() => ref.destroy());

    it('leads to the form for name and password', async () => {
        // The spaces around the address and the slash at its end are there on purpose: the page
        // has to hand on the plain server.url.
        await (await open()).connect(new Event('submit'), ` ${server.url}/ `);

        expect(navigate).toHaveBeenCalledExactlyOnceWith('/login/credentials', {
            params: { siteUrl: server.url, siteConfig: expect.objectContaining({ sitename: 'Campus' }) },
        });
    });

    it('takes the address of a page for that of its site', async () => {
        const { host } = new URL(server.url);
        // Requests below the typed page get no answer, while the rest of the server works. The
        // page can therefore succeed only by shortening the address to that of the site.
        network.answer = request => (request.url.includes('/login/index.php/') ? undefined : server.answer(request));
        await (await open()).connect(new Event('submit'), `${server.url}/login/index.php`);
        // The network is shared, so the normal answers must come back for the later tests.
        network.answer = server.answer;

        // The set drops repeats: how often the server was asked doesn't matter, only that no other
        // host was.
        expect(new Set(getHosts())).toEqual(new Set([host]));
        expect(navigate).toHaveBeenCalledOnce();
    });

    it('leads to the browser where the site wants that', async () => {
        server.publicConfig = { typeoflogin: LOGIN_TYPES.BROWSER, launchurl: 'https://launch.example' };
        const openBrowser = vi.spyOn(CoreLoginHelper.instance, 'confirmAndOpenBrowserForSSOLogin').mockResolvedValue();
        const urlToOpen = `${server.url}/a.php`;
        // The address to open has to be in the query before the page is made; it is expected again
        // as the redirect data for the browser.
        await Router.navigateByUrl(`/login/site?urlToOpen=${urlToOpen}`);
        await (await open()).connect(new Event('submit'), server.url);

        expect(openBrowser).toHaveBeenCalledWith(
            server.url,
            LOGIN_TYPES.BROWSER,
            CoreConstants.CONFIG.wsservice,
            'https://launch.example',
            { urlToOpen },
        );
        // Clears the query, which would otherwise still be there for the next page.
        await Router.navigateByUrl('/login/site');
        expect(navigate).not.toHaveBeenCalled();
    });

    it('signs in to a demo account by its short name', async () => {
        const page = await open();
        // 'me' is a key of demo_sites and 'ma' is not, so a short name is valid only if the
        // configuration knows it.
        page.siteForm?.setValue({ siteUrl: 'me' });
        expect(page.siteForm?.valid).toBe(true);
        page.siteForm?.setValue({ siteUrl: 'ma' });
        expect(page.siteForm?.valid).toBe(false);

        await page.connect(new Event('submit'), 'me');
        expect(goHome).toHaveBeenCalledOnce();
        // Only the navigation is mocked here, so the current site shows that the account was
        // really signed in.
        expect(CoreSites.getCurrentSite()?.getInfo()?.username).toBe('ana');
    });

    it('asks nobody without an address, or without a connection', async () => {
        const page = await open();
        await page.connect(new Event('submit'), '');
        // 'me' would work with a connection, as the test before shows, so being offline is the
        // only reason left for an error.
        vi.spyOn(CoreNetwork.instance, 'isOnline').mockReturnValue(false);
        await page.connect(new Event('submit'), 'me');
        vi.spyOn(CoreNetwork.instance, 'isOnline').mockReturnValue(true);

        expect(showError.mock.calls).toEqual([
            ['core.login.siteurlrequired', true],
            ['core.networkerrormsg', true],
        ]);
        expect(network.requests).toEqual([]);
    });

    it('knows its own example', async () => {
        await (await open()).connect(new Event('submit'), `https://${EXAMPLE_HOST}/my`);

        expect(showAlert).toHaveBeenCalledWith(
            expect.objectContaining({ message: expect.stringContaining('example') }),
        );
        expect(network.requests).toEqual([]);
    });

    // The three support configs lead to the three branches. The null config gets the app's help, a
    // guest config that allows contact gets the support button, and a guest config that doesn't
    // gets neither, because the site did answer.
    it.each([
        ['an address where nobody answers', new CoreUserNullSupportConfig(), ['Try again', 'Need help?']],
        ['a site that takes questions', createSupport(2), ['Try again', 'Contact support']],
        ['a site that takes none', createSupport(0), ['Try again']],
    ])('offers what helps with %s', async (_, supportConfig, expected) => {
        const alert = document.createElement('ion-alert') as HTMLIonAlertElement;
        // The mocked alert doesn't render the message it is given, so the container has to be put
        // in by hand.
        alert.innerHTML = '<div class="core-error-info-container"></div>';
        showAlert.mockResolvedValueOnce(alert);
        // The dialog function is called directly; the page is opened so that afterEach has a fresh
        // one to destroy.
        await open();
        await showConnectionProblem(
            new CoreLoginError({ message: 'No way', errorcode: 'x1', errorDetails: '<b>Why</b>', supportConfig }),
            vi.fn(),
        );

        const [options] = showAlert.mock.lastCall as unknown as [{ buttons: { text: string }[] }];
        expect(options.buttons.map(({ text }) => text)).toEqual(expected);
        // Finding the tags in textContent proves that the details were shown as text and not
        // turned into elements.
        expect(alert.textContent).toContain('<b>Why</b>');
    });

    it('finds the app’s own sites by name, address and place', async () => {
        CoreConstants.CONFIG.sites = [
            { url: 'https://a.example', name: 'North', alias: 'N1', city: 'Oslo' },
            { url: 'https://b.example', name: 'South', countrycode: 'ES' },
        ];
        const page = await open();
        // Reads filteredSites right after the event, so the filter has to work without waiting.
        const find = (value: string): string[] | undefined => {
            page.filterChanged({ target: { value } } as unknown as Event);

            return page.filteredSites?.map(({ title }) => title);
        };

        expect(page.siteSelector).toBe('list');
        expect(page.siteFinderSettings.displayimage).toBe(false);
        // Spaces and case don't count in the search, and the title joins name and alias.
        expect(find(' nOrTh ')).toEqual(['North (N1)']);
        expect(find('B.EXAMPLE')).toEqual(['South']);
        // The site holds only the code 'ES', so this matches through the country's name.
        expect(find('spain')).toEqual(['South']);
        expect(find('  ')).toHaveLength(2);
    });

    it('shows the newest search of the site finder, whichever answer comes last', async () => {
        CoreConstants.CONFIG.multisitesdisplay = 'sitefinder';
        // Without the delay, each search starts at once and the test needs no timers.
        vi.spyOn(CoreUtils.instance, 'debounce').mockImplementation(search => search);
        // Keeps the resolve function of each search under its text, so the test decides which
        // answer comes first.
        const answers: Record<string, (sites: SiteFinderEntry[]) => void> = {};
        const findSites = vi
            .spyOn(CoreSites.instance, 'findSites')
            .mockImplementation(text => new Promise(resolve => (answers[text] = resolve)));
        const page = await open();
        const find = (text: string): void => page.searchSite(new Event('input'), text);

        find('sch');
        find('school');
        // The newer search is answered first and the older one after it. If the page simply took
        // the last answer, it would show Schmidt.
        answers['school']([{ url: 'https://school.example', name: 'School' }]);
        answers['sch']([{ url: 'https://schmidt.example', name: 'Schmidt' }]);
        await vi.waitFor(() => expect(page.hasSites).toBe(true));
        expect(page.sites.map(({ title }) => title)).toEqual(['School']);
        expect(page.loadingSites).toBe(false);

        // Two letters start no search, so the count of calls stays at 2. The list is hidden
        // through hasSites, while the site already found stays in sites.
        find('sc');
        expect(page.hasSites).toBe(false);
        expect(page.sites).toHaveLength(1);
        expect(findSites).toHaveBeenCalledTimes(2);
        // beforeEach doesn't reset this setting, so it is put back here.
        CoreConstants.CONFIG.multisitesdisplay = '';
    });

    it('passes on what the site finder knows of a site', async () => {
        // The entry goes along as the third argument; its name should arrive as siteName and its
        // imageurl as logoUrl.
        const found = { url: server.url, name: 'My school', imageurl: 'https://a.example/logo.png' };
        await (await open()).connect(new Event('click'), found.url, found);

        expect(navigate).toHaveBeenCalledWith('/login/credentials', {
            params: expect.objectContaining({ siteName: 'My school', logoUrl: 'https://a.example/logo.png' }),
        });
    });
});

/**
 * Makes a guest config from the one field these cases vary; the cast stands for the rest of the
 * site's config. As a function declaration it is hoisted, so the table of cases above can call it
 * while the suite is being set up.
 */
function createSupport(supportavailability: number): CoreUserGuestSupportConfig {
    return new CoreUserGuestSupportConfig('https://a.example', { supportavailability } as never);
}
