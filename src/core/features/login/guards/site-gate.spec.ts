/*
 * Runs the guard in a small router whose configuration knows a single school. The first test opens
 * links with various site addresses and looks at where the router ends up and which address a page
 * would read there. The second calls the site check directly and looks at the requests it sent.
 */
import { Component } from '@angular/core';
import { provideRouter } from '@angular/router';
import { CoreConstants } from '@core/constants';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { Router } from '@core/singletons/angular';
import { useAccounts } from '../../../../testing/unit/account';
import { getRouteSiteUrl } from '../services/login-helper/site-url';
import { siteGateGuard } from './site-gate';

@Component({ template: '' })
class AnyPage {}

const SCHOOL = 'https://school.example';

describe('In an app for one school', () => {
    // The component sits in a child with an empty path, so the guarded route has a first child,
    // and the guard reads the parameters from that.
    const form = { path: 'form', canActivate: [siteGateGuard], children: [{ path: '', component: AnyPage }] };
    const { network } = useAccounts([
        provideRouter([{ path: 'login', children: [form, { path: 'sites', component: AnyPage }] }]),
    ]);

    beforeEach(async () => {
        const { sites } = CoreConstants.CONFIG;
        CoreConstants.CONFIG.sites = [{ url: SCHOOL }];
        vi.spyOn(CoreDomUtils.instance, 'showErrorModal').mockResolvedValue(null);
        await Router.navigateByUrl('/login/sites');

        // Vitest runs the returned function after each test. CONFIG is one shared object, so its
        // sites have to be put back.
        return () => (CoreConstants.CONFIG.sites = sites);
    });

    it.each([
        [SCHOOL, true],
        ['SCHOOL.example/#/x', true],
        ['https://evil.example', false],
        ['https://evil.example\\@school.example', false],
        ['evil%2Eexample://school.example', false],
        ['https://school.example:8443', false],
        ['http://school.example', false],
    ])('a link opens the sign-in form for %s: %s', async (siteUrl, isOpened) => {
        const param = `siteUrl=${encodeURIComponent(siteUrl)}`;

        // The same parameter in three places: the query, the matrix parameters of the form's own
        // segment, and those of its parent.
        for (const link of [`/login/form?${param}`, `/login/form;${param}`, `/login;${param}/form`]) {
            await Router.navigateByUrl(link);

            // An accepted link must yield the configured address and not its own text:
            // 'SCHOOL.example/#/x' is read as SCHOOL.
            expect(Router.url === '/login/sites' ? undefined : getRouteSiteUrl(), link).toBe(
                isOpened ? SCHOOL : undefined,
            );
            // Leaves the form between two links. By default the router doesn't run a guard again
            // for an open route when only the query differs.
            await Router.navigateByUrl('/login/sites');
        }
    });

    it('the school is not asked by http when https fails', async () => {
        network.requests = [];
        network.answer = () => Promise.reject(new TypeError('Failed to fetch'));

        await expect(CoreSites.checkSite(SCHOOL)).rejects.toThrow();

        // An origin includes the scheme and the port, so a single request by http would add a
        // second entry to the set.
        expect(new Set(network.requests.map(({ url }) => new URL(url).origin))).toEqual(new Set([SCHOOL]));
    });
});
