/*
 * Runs the check of a site's minimum app version against an app set to 4.3.0, with a fake network
 * and real alert elements in the document. A refusal shows up twice: as a rejected promise at
 * once, and as a dialog whose closing ends the session. The tests therefore await the rejection
 * first and press a button afterwards. Sign-ins go through one fake site, so its accounts differ
 * only by username.
 */
import type { SitePublicConfig } from '@core/classes/site/types';
import { CoreConstants } from '@core/constants';
import { getDatabaseProviders } from '@core/services/database';
import { CoreSites } from '@core/services/sites';
import { CoreUtils } from '@core/services/utils/utils';
import { useApp } from '../../../testing/unit/app';
import { openDatabases } from '../../../testing/unit/databases';
import { FakeSite } from '../../../testing/unit/fake-site';
import { FakeNetwork } from '../../../testing/unit/network';

const check = (config?: Partial<SitePublicConfig>) => CoreSites.checkApplication(config as SitePublicConfig);
const REFUSAL = 'Current app version is lower than required version.';

describe('the app version that a site wants', () => {
    const network = new FakeNetwork();
    const site = new FakeSite('https://campus.example');
    useApp([network.provider, ...getDatabaseProviders()]);

    beforeAll(async () => {
        CoreConstants.CONFIG.versionname = '4.3.0';
        network.answer = site.answer;
        await openDatabases();
    });

    // Waits for a visible alert with that button, and after the click until no alert is left, so
    // the next dialog can't be mistaken for this one.
    const press = async (text: string): Promise<void> => {
        const button = await vi.waitUntil(() =>
            [...document.querySelectorAll<HTMLElement>('ion-alert:not(.overlay-hidden) button')].find(
                button => button.textContent?.trim() === text,
            ),
        );
        button.click();
        await vi.waitUntil(() => !document.querySelector('ion-alert'));
    };
    const signIn = (username: string): Promise<string> => CoreSites.newSite(site.url, `${username}-token-1`);

    // A missing minimum, an equal one such as 4.3 for 4.3.0, and a text that is no version must
    // all let the app through.
    it.each([undefined, {}, { tool_mobile_minimumversion: '4.3' }, { tool_mobile_minimumversion: 'next' }])(
        'is reached with %j',
        async config => {
            await expect(check(config)).resolves.toBeUndefined();
        },
    );

    it('can be downloaded, before somebody is signed in', async () => {
        const open = vi.spyOn(CoreUtils.instance, 'openInBrowser').mockResolvedValue();
        const config = { tool_mobile_minimumversion: '4.3.1', tool_mobile_setuplink: 'https://campus.example/app' };

        await expect(check(config)).rejects.toThrow(REFUSAL);
        await press('Download');

        expect(open).toHaveBeenCalledWith('https://campus.example/app', { showBrowserWarning: false });
    });

    it('ends the session of the account that was refused, and no other', async () => {
        const ana = await signIn('ana');
        await expect(check({ tool_mobile_minimumversion: '5.0' })).rejects.toThrow(REFUSAL);
        // Bo signs in while Ana's dialog is still open. Closing it must end Ana's session,
        // although Bo's is the current one by then.
        const bo = await signIn('bo');

        await press('OK');

        // The check doesn't wait for the session to end, so the test has to poll for it.
        await vi.waitUntil(async () => (await CoreSites.getSite(ana)).isLoggedOut());
        expect(CoreSites.getCurrentSiteId()).toBe(bo);
        expect(CoreSites.isLoggedIn()).toBe(true);

        await expect(check({ tool_mobile_minimumversion: '5.0' })).rejects.toThrow(REFUSAL);
        await press('OK');
        await vi.waitUntil(() => !CoreSites.getCurrentSite());
        expect(await CoreSites.getLoggedInSitesIds()).toEqual([]);
    });
});
