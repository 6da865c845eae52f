/*
 * Runs the guard against real account data and compares where it leads. Without accounts it
 * redirects to a page for adding one, which depends on the sites in the app's configuration; with
 * an account it lets the user pass.
 */
import type { ActivatedRouteSnapshot } from '@angular/router';
import { CoreConstants } from '@core/constants';
import { CoreSites } from '@core/services/sites';
import { useAccounts } from '../../../../testing/unit/account';
import { CoreLoginHasSitesGuard } from './has-sites';

describe('The way to the accounts on the device', () => {
    const { app, signIn } = useAccounts();
    // Only the query parameters of the route are filled in. Turning the result into a string makes
    // both outcomes comparable: "true" for an open way, or the address of a redirect.
    const check = async (queryParams = {}): Promise<string> => {
        const route = { queryParams } as ActivatedRouteSnapshot;

        return String(await app.injector.get(CoreLoginHasSitesGuard).canActivate(route));
    };

    it.each([
        ['any site', [], '/login/site'],
        ['one site', ['https://a.example'], '/login/credentials?siteUrl=https:%2F%2Fa.example'],
        ['two sites', ['https://a.example', 'https://b.example'], '/login/site'],
    ])('leads those without any to add one, in an app for %s', async (_, urls, expected) => {
        // With exactly one site there is nothing to choose, so its address goes straight to the
        // credentials page, encoded as a parameter. None or two lead to the site page.
        CoreConstants.CONFIG.sites = urls.map(url => ({ url }));

        expect(await check()).toBe(expected);
    });

    it('passes on where the user was going', async () => {
        CoreConstants.CONFIG.sites = [];

        // The redirect path is kept and openAddSite is dropped.
        expect(await check({ redirectPath: 'a', openAddSite: true })).toBe('/login/site?redirectPath=a');
    });

    it('is open with an account, even with one that has ended', async () => {
        const site = await signIn();
        // Logging out ends the session but keeps the account on the device, so the way stays open.
        // Only deleting it closes the way.
        await CoreSites.logout({ forceLogout: true });
        expect(await check()).toBe('true');

        await CoreSites.deleteSite(site.getId());
        expect(await check()).not.toBe('true');
    });
});
