/*
 * Tests how a typed address is turned into a checked site, and how failures are reported, with a
 * fake network in place of real sites. Most tests set the network's answer, call the check, and
 * then look at the result or error and at the addresses that were tried. The number of those shows
 * whether a failure stopped the search or let the other protocol have its turn. The last table
 * covers the separate question that is put to the token script of old sites.
 */
import type { CoreLoginError } from '@core/classes/errors/loginerror';
import { CoreConstants } from '@core/constants';
import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import { CoreUtils } from '@core/services/utils/utils';
import { useApp } from '../../../testing/unit/app';
import { openDatabases } from '../../../testing/unit/databases';
import { FakeSite } from '../../../testing/unit/fake-site';
import { type FakeAnswer, FakeNetwork } from '../../../testing/unit/network';

describe('checking an address', () => {
    const network = new FakeNetwork();
    useApp([network.provider]);

    // Turns the expected rejection into a value, so that several of its properties can be checked.
    // If the promise resolves instead, the error thrown by the first handler isn't caught by the
    // second, and the test fails.
    const fail = (promise: Promise<unknown>): Promise<CoreLoginError> =>
        promise.then(
            () => expect.unreachable(),
            error => error,
        );
    const refuse = (errorcode: string): FakeAnswer => ({
        body: [{ error: true, exception: { errorcode, message: `The site says ${errorcode}` } }],
    });
    // Cuts each request down to the site's address and drops repeats, keeping the order of first
    // use. Several requests to one address count as one attempt.
    const getTriedAddresses = (): string[] => [
        ...new Set(network.requests.map(({ url }) => url.slice(0, url.indexOf('/lib/ajax')))),
    ];

    beforeAll(openDatabases);
    beforeEach(() => network.reset());
    // Takes back the spies on the connection and the redirect check, which would otherwise change
    // the tests that follow.
    afterEach(() => vi.restoreAllMocks());

    it('finds the site behind a typed text, and takes the address that it gives itself', async () => {
        const site = new FakeSite('http://campus.example');
        // The site answers at its root but names a folder as its own address. The result must
        // carry that folder, and the login type 2 as its code.
        site.publicConfig = { httpswwwroot: 'http://campus.example/learn', typeoflogin: 2 };
        network.answer = site.answer;

        const result = await CoreSites.checkSite(' Campus.example/ ');

        expect(result).toMatchObject({
            siteUrl: 'http://campus.example/learn',
            code: 2,
            service: CoreConstants.CONFIG.wsservice,
            config: { sitename: 'Campus' },
        });
        // HTTPS comes first although only HTTP answers here. The comparison ignores case because
        // the typed capital letter may still be in the request.
        expect(getTriedAddresses()[0].toLowerCase()).toBe('https://campus.example');
    });

    it('begins with the protocol that it is told', async () => {
        const site = new FakeSite('http://campus.example');
        network.answer = site.answer;

        // The protocol in the second argument wins over the one in the typed address. As it works
        // at once, HTTPS is never tried.
        await CoreSites.checkSite('https://campus.example', 'http://');

        expect(getTriedAddresses()).toEqual(['http://campus.example']);
    });

    it('reports the first failure when no protocol works', async () => {
        const error = await fail(CoreSites.checkSite('campus.example'));

        expect(error).toMatchObject({ errorcode: 'publicconfigfailed', critical: false });
        // Both protocols fail, and the message must name the HTTPS address, which was tried first.
        expect(error.message).toContain('https://campus.example');
        expect(getTriedAddresses()).toEqual(['https://campus.example', 'http://campus.example']);
    });

    it('reports what a site has said, also when the other protocol brings no answer', async () => {
        // HTTPS gets no answer and HTTP gets a refusal. What the site said outranks the earlier
        // failure, unlike in the test above.
        network.answer = ({ url }) => (/^http:/i.test(url) ? refuse('sitemaintenance') : undefined);

        await expect(CoreSites.checkSite('campus.example')).rejects.toMatchObject({ errorcode: 'sitemaintenance' });
    });

    it('asks nothing without a connection or an address', async () => {
        await expect(CoreSites.checkSite(' ')).rejects.toThrow('This is not the address of a site.');

        vi.spyOn(CoreNetwork.instance, 'isOnline').mockReturnValue(false);
        await expect(CoreSites.checkSite('campus.example')).rejects.toMatchObject({ name: 'CoreNetworkError' });
        // Covers both cases: neither the blank text nor the missing connection may lead to a
        // request.
        expect(network.requests).toEqual([]);
    });

    // Each row gives the site's error code, whether a redirect is found, the expected error, a
    // part of its message and the number of addresses tried. A critical error ends the search
    // after one address, any other lets the second protocol be tried. So codingerror stops at one,
    // but with a redirect it becomes sitehasredirect and two are tried.
    it.each([
        ['invalidrecord', false, { errorcode: 'invalidorvelaversion', critical: true }, 'too old', 1],
        ['codingerror', false, { errorcode: 'codingerror', critical: true }, "can't be reached", 1],
        ['codingerror', true, { errorcode: 'sitehasredirect', critical: false }, 'another address', 2],
        ['redirecterrordetected', false, { critical: false }, 'another address', 2],
        ['sitemaintenance', false, { critical: true }, 'The site says sitemaintenance', 1],
    ])('reports %s (redirected: %s) as %j: "%s"', async (errorcode, isRedirected, expected, message, attempts) => {
        vi.spyOn(CoreUtils.instance, 'checkRedirect').mockResolvedValue(isRedirected);
        network.answer = () => refuse(errorcode);

        const error = await fail(CoreSites.checkSite('campus.example'));

        // The expected fields come after the site's code and can replace it, as invalidrecord
        // becomes invalidorvelaversion. A row without a code expects the site's own to be kept.
        expect(error).toMatchObject({ errorcode, ...expected, title: "Can't connect to the site" });
        expect(error.message).toContain(message);
        expect(getTriedAddresses()).toHaveLength(attempts);
    });

    it('refuses a site that lets no apps in', async () => {
        const site = new FakeSite('https://campus.example');
        // The configuration itself arrives without an error, so the refusal must come from this
        // value.
        site.publicConfig = { enablemobilewebservice: 0 };
        network.answer = site.answer;

        await expect(CoreSites.checkSite('campus.example')).rejects.toMatchObject({
            errorcode: 'enablewsdescription',
            critical: true,
        });
    });

    // No answer and an empty one give different codes. The sentence about web services is
    // recognised by its text alone, as it comes without a code, while a code that the site sends
    // is kept, with its text as details.
    it.each([
        [{ body: { appsitecheck: 'ok' } }, undefined],
        [undefined, { errorcode: 'sitecheckfailed' }],
        [{ body: '' }, { errorcode: 'appsitecheckfailed' }],
        [
            { body: { error: 'Web services must be enabled in Advanced features.' } },
            { errorcode: 'enablewsdescription', critical: true },
        ],
        [
            { body: { error: 'Use the right address', errorcode: 'requirecorrectaccess' } },
            { errorcode: 'requirecorrectaccess', critical: false, errorDetails: 'Use the right address' },
        ],
    ])('asks an old site whether it gives tokens: %j', async (answer, error) => {
        // Any request other than the site check at the token script gets no answer, so a row can
        // only pass by way of that script.
        network.answer = ({ url, body }) =>
            url.includes('/login/token.php') && body.appsitecheck ? answer : undefined;
        const exists = CoreSites.siteExists('https://campus.example?lang=fr');

        await (error ? expect(exists).rejects.toMatchObject(error) : expect(exists).resolves.toBeUndefined());
        // The address brings its own query, lang=fr, which must not end up in front of the
        // script's path or in place of lang=en.
        expect(network.requests[0].url).toMatch('https://campus.example/login/token.php?lang=en');
    });
});
