/*
 * Checks what happens when someone follows a prediction's action link, from the address in the
 * link to the call on the site and what is shown afterwards. A test server takes the call, while
 * toasts, link handling and the browser are mocks that record what they get. One account is signed
 * in once and shared by all tests, and the mocks start afresh before each.
 */
import { CoreContentLinksHelper } from '@core/features/contentlinks/services/contentlinks-helper';
import type { CoreSite } from '@core/classes/site/site';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreUrlUtils } from '@core/services/utils/url';
import { useAccounts } from '../../../../../testing/unit/account';
import { AddonReportInsightsActionLinkHandler } from './action-link';

describe('A link in a prediction', () => {
    const { server, signIn } = useAccounts();
    const execute = vi.fn<(parameters: Record<string, string>) => object>();
    const toast = vi.fn();
    const handle = vi.fn();
    const openBrowser = vi.fn();
    let site: CoreSite;

    // Takes the way of a real link: the query is parsed from the address, so its values arrive
    // decoded, and then the first action offered is run.
    const follow = async (query: string): Promise<void> => {
        const url = `${server.url}/report/insights/action.php?${query}`;
        const [{ action }] = AddonReportInsightsActionLinkHandler.getActions(
            [site.getId()],
            url,
            CoreUrlUtils.extractUrlParams(url),
        ) as { action: (siteId: string) => Promise<void> }[];
        await action(site.getId());
    };

    beforeAll(async () => {
        server.functions['report_insights_action_executed'] = execute;
        site = await signIn();
    });
    beforeEach(() => {
        execute.mockReset().mockReturnValue({ warnings: [] });
        [toast, openBrowser].forEach(mock => mock.mockReset());
        // By default the app doesn't handle the address, so forwarding goes on to the browser.
        handle.mockReset().mockResolvedValue(false);
        vi.spyOn(CoreDomUtils.instance, 'showToast').mockImplementation(toast);
        vi.spyOn(CoreContentLinksHelper.instance, 'handleLink').mockImplementation(handle);
        vi.spyOn(site, 'openInBrowserWithAutoLogin').mockImplementation(openBrowser);
    });
    afterEach(() => vi.restoreAllMocks());

    it('is for the app only when it says what to do', async () => {
        const isEnabled = (params: Record<string, string>): Promise<boolean> =>
            AddonReportInsightsActionLinkHandler.isEnabled(site.getId(), '', params);

        expect(await isEnabled({ action: 'useful', predictionid: '4' })).toBe(true);
        expect(await isEnabled({ action: '', predictionid: '4' })).toBe(false);
        expect(await isEnabled({ action: 'useful' })).toBe(false);
    });

    it('tells the site, and the reader', async () => {
        await follow('action=useful&predictionid=4&forwardurl=https%3A%2F%2Fa.example');
        // The array of ids reaches the server as flat keys with text values, hence '4' and not 4.
        expect(execute.mock.lastCall?.[0]).toMatchObject({ actionname: 'useful', 'ids[0]': '4' });
        expect(toast).toHaveBeenLastCalledWith('Your answer "Useful" has been saved.');

        // Every object inherits toString, so this name would pass for a known answer if inherited
        // keys counted.
        await follow('action=toString&predictionid=4');
        expect(toast).toHaveBeenLastCalledWith('core.success', true);
        expect(handle).not.toHaveBeenCalled();
    });

    // The first address is decoded once by parsing and must stay as it is, since a second decoding
    // would turn 100%25 into 100%. The second still begins with https%3A after parsing and needs
    // the second decoding.
    it.each([
        ['https://a.example/100%25?b=1', 'https://a.example/100%25?b=1'],
        ['https%3A%2F%2Fa.example%2Fcourse', 'https://a.example/course'],
    ])('leads on, also where the address holds a percent sign: %s', async (address, expected) => {
        await follow(`action=view&predictionid=4&forwardurl=${encodeURIComponent(address)}`);

        expect(handle).toHaveBeenCalledWith(expected);
        expect(openBrowser).toHaveBeenCalledWith(expected);
    });

    it('opens nothing that is no page', async () => {
        await follow(`action=view&predictionid=4&forwardurl=${encodeURIComponent('javascript:alert(1)')}`);

        expect(openBrowser).not.toHaveBeenCalled();
    });

    it('stops when the site could not be told', async () => {
        const tell = vi.spyOn(CoreDomUtils.instance, 'showErrorModal').mockResolvedValue(null);
        // An answer with an exception makes the call fail, so execute ends before it forwards.
        execute.mockReturnValue({ exception: 'e', errorcode: 'invalidrecord', message: 'No such prediction' });
        await follow('action=view&predictionid=4&forwardurl=https%3A%2F%2Fa.example');

        expect(tell).toHaveBeenCalledOnce();
        expect(handle).not.toHaveBeenCalled();
    });
});
