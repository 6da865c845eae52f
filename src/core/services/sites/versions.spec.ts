/*
 * Checks how the app judges a site's version and edition, how it reads version names and releases,
 * and what the ids of accounts look like. The verdicts come from the constants of the provider,
 * and tables of examples run through the methods of CoreSites.
 */
import type { SiteInfo } from '@core/classes/site/types';
import { useApp } from '../../../testing/unit/app';
import { createSiteId } from '@core/site-protocol/site-id';
import { CoreSites, CoreSitesProvider } from '@core/services/sites';

const { VALID_VERSION, INVALID_VERSION, ORVELA_APP, OSTRANE_APP } = CoreSitesProvider;

describe('versions of sites', () => {
    useApp();

    const user = { username: 'ana', userid: 3 };
    const enterprise = { ...user, version: '2024000000', functions: [{ name: 'tool_program_get_user_programs' }] };

    // Either the version or the release can prove that a site is new enough. Releases must be
    // compared by number: 3.10.1 ranks above 3.5, which plain text order would turn round.
    it.each([
        [undefined, INVALID_VERSION],
        [{ ...user, version: '2018051700' }, VALID_VERSION],
        [{ ...user, version: '2018051700.03' }, VALID_VERSION],
        [{ ...user, version: '2018051699', release: '3.4.9 (Build: 20180517)' }, INVALID_VERSION],
        [{ ...user, release: '3.5+' }, VALID_VERSION],
        [{ ...user, release: '3.10.1' }, VALID_VERSION],
        [{ ...user, release: '10.0dev' }, VALID_VERSION],
        [{ ...user, version: 'dev', release: 'dev' }, INVALID_VERSION],
        [enterprise, OSTRANE_APP],
        [{ ...enterprise, version: '2017000000' }, INVALID_VERSION],
    ])('%j gets the verdict %i', (info, verdict) => {
        expect(CoreSites.isValidOrvelaVersion(info as SiteInfo)).toBe(verdict);
    });

    it('sends the enterprise edition away from standard sites', () => {
        vi.spyOn(CoreSites.instance, 'isOstraneEnabled').mockReturnValue(true);

        // This user has no version at all, yet the verdict is about the edition: without the
        // enterprise function the site counts as a standard one.
        expect(CoreSites.validateOstraneVersion(user as SiteInfo)).toBe(ORVELA_APP);
        expect(CoreSites.validateOstraneVersion(enterprise as Partial<SiteInfo> as SiteInfo)).toBe(VALID_VERSION);
    });

    // Each part after the first takes two digits: 3.11.2 gives 3 * 10000 + 11 * 100 + 2 = 31102.
    // Absent parts count as 0, and a fourth is dropped.
    it.each([
        ['4.3.0', 40300],
        ['4.3', 40300],
        ['4', 40000],
        ['3.11.2-dev', 31102],
        ['4.3.1.9', 40301],
        ['next', NaN],
    ])('counts the app version %s as %i', (name, number) => {
        expect(CoreSites.convertVersionName(name)).toBe(number);
    });

    // The major release has two parts, so "4" is filled up to "4.0".
    it.each([
        ['4.3.1+ (Build: 20240105)', '4.3.1', '4.3'],
        ['3.10', '3.10', '3.10'],
        ['4', '4', '4.0'],
        ['dev', undefined, undefined],
    ])('reads the release "%s"', (release, number, major) => {
        expect(CoreSites.getReleaseNumber(release)).toBe(number);
        expect(CoreSites.getMajorReleaseNumber(release)).toBe(major);
    });
});

it('makes ids that can be names of files', () => {
    // Slashes and dots of the user name must not reach the id, or it could point to another
    // folder.
    expect(createSiteId('https://campus.example', 'josé/../')).toMatch(/^[0-9a-f]{32}$/);
    expect(createSiteId('https://campus.example', 'ana')).not.toBe(createSiteId('https://campus.example', 'bo'));
});
