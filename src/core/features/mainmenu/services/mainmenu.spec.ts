/*
 * Checks how many tabs fit on the bar and how custom entries are merged, filtered and translated.
 * Both tests run against one signed-in account and replace the window's size, the platform, the
 * language or the site's setting with spies, which are taken back after each test.
 */
import { CoreConstants } from '@core/constants';
import { CoreLang } from '@core/services/lang';
import { CorePlatform } from '@core/services/platform';
import { CoreScreen } from '@core/services/screen';
import { CoreSites } from '@core/services/sites';
import { useAccounts } from '../../../../testing/unit/account';
import { CoreMainMenu, CoreMainMenuProvider } from './mainmenu';

const { ITEM_MIN_WIDTH, NUM_MAIN_HANDLERS } = CoreMainMenuProvider;

describe('CoreMainMenu', () => {
    const { signIn } = useAccounts();

    beforeAll(() => signIn());
    afterEach(() => vi.restoreAllMocks());

    // Sizes count in tab widths. A phone with room for 7 is capped at 5, less one for "more": 4.
    // Room for 1 would leave 0, so the minimum of 1 holds. A width of 0 tells nothing and gives
    // the default.
    it.each([
        { isTablet: false, innerWidth: 7, count: 4 },
        { isTablet: false, innerWidth: 4, count: 3 },
        { isTablet: false, innerWidth: 1, count: 1 },
        { isTablet: false, innerWidth: 0, count: NUM_MAIN_HANDLERS },
        { isTablet: true, innerWidth: 14, count: 9 },
    ])('leaves room for "more" on the bar: %o', ({ isTablet, innerWidth, count }) => {
        vi.spyOn(CoreScreen.instance, 'isTablet', 'get').mockReturnValue(isTablet);
        vi.spyOn(window, 'innerWidth', 'get').mockReturnValue(innerWidth * ITEM_MIN_WIDTH);
        // Only the tablet row depends on the height, as its bar stands at the side: 10 - 1 = 9,
        // whatever the width.
        vi.spyOn(window, 'innerHeight', 'get').mockReturnValue(10 * ITEM_MIN_WIDTH);

        expect(CoreMainMenu.getNumItems()).toBe(count);
    });

    it('adds the entries of the site, then those of the configuration, as far as the user can read them', async () => {
        vi.spyOn(CoreLang.instance, 'getCurrentLanguage').mockResolvedValue('de');
        vi.spyOn(CorePlatform.instance, 'isIOS').mockReturnValue(true);
        // "Help" and "Hilfe" share address and type, so they compete for one entry, and the user's
        // language wins. "fr_only" drops its line for a German user.
        vi.spyOn(CoreSites.getRequiredCurrentSite(), 'getStoredConfig').mockReturnValue(
            [
                'Help|https://a.example|app|en',
                'Hilfe|https://a.example|app|de|fas-life-ring',
                'Aide|https://b.example|app|fr_only',
                'No address',
            ].join('\n'),
        );
        // With neither "de" nor the fallback "en" in its label, the first entry drops out; "News"
        // gets in through the fallback. The unknown placeholder "other" becomes empty text.
        Object.assign(CoreConstants.CONFIG, {
            default_lang: 'en',
            customMainMenuItems: [
                { label: { fr: 'Aide' }, url: 'https://c.example' },
                { label: { en: 'News' }, url: 'https://d.example?on={{ devicetype }}&x={{other}}', icon: 'fas-star' },
                { label: 'No address' },
            ],
        });

        await expect(CoreMainMenu.getCustomMenuItems()).resolves.toEqual([
            { label: 'Hilfe', url: 'https://a.example', type: 'app', icon: 'fas-life-ring' },
            { label: 'News', url: 'https://d.example?on=iPhone%20or%20iPad&x=', icon: 'fas-star' },
        ]);
    });
});
