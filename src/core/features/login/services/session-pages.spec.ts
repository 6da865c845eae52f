/*
 * Checks which page opens when a session ends, expires or is refused by the site. The handlers are
 * registered on the app's events before the first test and keep their state from test to test. The
 * navigator's navigate method is replaced by a mock, so the code under test never moves the
 * router: the tests do that themselves with navigateByUrl to say where the user is, and then read
 * from the mock where the app wanted to go.
 */
import { Component } from '@angular/core';
import { provideRouter } from '@angular/router';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreUtils } from '@core/services/utils/utils';
import { Router } from '@core/singletons/angular';
import { CoreEvents } from '@core/singletons/events';
import { useAccounts } from '../../../../testing/unit/account';
import { CoreLoginCronHandler } from './login-cron-handler';
import { CoreLoginHelper } from './login-helper';
import { openPagesOfSession } from './session-pages';

@Component({ template: '' })
class AnyPage {}

describe('The end of a session', () => {
    const { server, signIn } = useAccounts([provideRouter([{ path: '**', component: AnyPage }])]);
    const navigate = vi.fn(async () => true);

    beforeAll(() => openPagesOfSession());
    beforeEach(async () => {
        vi.restoreAllMocks();
        // The tests count calls exactly, so those of the test before must be gone.
        navigate.mockClear();
        vi.spyOn(CoreNavigator.instance, 'navigate').mockImplementation(navigate);
        await signIn();
        // The real router goes there, because the expiry handler takes the page to come back to
        // from the router and not from the mock.
        await Router.navigateByUrl('/main/home/course/5?section=2');
    });

    it('leads to the accounts, unless the user is on the way to somewhere else', async () => {
        // The handler of LOGOUT opens nothing when the event is marked as redirected. The plain
        // logout further down has no such mark and leads to the list of accounts.
        await CoreSites.logoutForRedirect('other', { redirectPath: 'course/7' });
        expect(navigate).not.toHaveBeenCalled();

        await signIn();
        await CoreSites.logout();
        expect(navigate).toHaveBeenCalledExactlyOnceWith('/login/sites', { reset: true });
    });

    it('asks to sign in again, and knows where the user was or wanted to go', async () => {
        const siteId = CoreSites.getCurrentSiteId();
        const getParams = (): unknown => navigate.mock.lastCall?.at(1);
        // The server moves on to another session, so the next request comes with one that has
        // ended. Its own error doesn't matter here, only the event that follows from it.
        server.session++;
        await CoreUtils.ignoreErrors(CoreSites.getSiteConfig(CoreSites.getRequiredCurrentSite()));

        await vi.waitFor(() => expect(navigate).toHaveBeenCalledOnce());
        // The address /main/home/course/5?section=2 is split: the path goes without its query, and
        // section comes back as the text "2" among the options.
        expect(navigate).toHaveBeenCalledWith('/login/reconnect', {
            params: {
                siteId,
                redirectPath: '/main/home/course/5',
                redirectOptions: { params: { section: '2' }, preferCurrentTab: false },
            },
            reset: true,
        });

        // A target that comes with the event wins over the current page: urlToOpen makes
        // isOnTheWay true, so the course isn't looked up.
        expect(CoreLoginHelper.isSiteLoggedOut({ urlToOpen: 'https://school.example/mod' })).toBe(true);
        expect(getParams()).toMatchObject({ params: { siteId, urlToOpen: 'https://school.example/mod' } });

        // The page that is still there belongs to the account that was left.
        await signIn('bo');
        // Signing in as bo made that account the active one, and this logout leaves none active.
        // When the first account then turns out to be expired, its id matches nothing and the app
        // is no longer starting, so siteId is all that is handed on.
        await CoreSites.logoutForRedirect(siteId, {});
        await CoreSites.loadSite(siteId);
        expect(getParams()).toEqual({ params: { siteId }, reset: true });
    });

    it.each([
        { target: '/main/home/course/7', next: '/main/home/course/7' },
        // Pages lead there without a session.
        { target: '/login/sites', next: '/main/home/course/5' },
    ])('is followed by $next when it comes on the way to $target', async ({ target, next }) => {
        const siteId = CoreSites.getCurrentSiteId();
        const arrival = Router.navigateByUrl(target);
        // It is triggered before the navigation is awaited, so the router is still between two
        // pages. A target inside the site counts as the place to return to, while for a login page
        // it stays the course that is being left.
        CoreEvents.trigger(CoreEvents.SESSION_EXPIRED, {}, siteId);
        await arrival;

        expect(navigate.mock.lastCall?.at(1)).toMatchObject({ params: { siteId, redirectPath: next } });
    });

    it.each([
        ['forcepasswordchangenotice', '/login/changepassword'],
        ['sitepolicynotagreed', '/login/sitepolicy'],
    ])('is near when the site refuses all calls with "%s": one page opens', async (errorcode, path) => {
        const site = CoreSites.getRequiredCurrentSite();
        server.functions.refused = () => ({ exception: 'x', errorcode, message: 'First do this' });
        // Three calls at once are refused with the same error, and still only one page may open.
        await Promise.allSettled([1, 2, 3].map(number => site.write('refused', { number })));
        // An event for an account that isn't in use must not open a page either.
        CoreEvents.trigger(CoreEvents.PASSWORD_CHANGE_FORCED, {}, 'other-account');

        await vi.waitFor(() => expect(navigate).toHaveBeenCalled());
        expect(navigate).toHaveBeenCalledExactlyOnceWith(path, {
            params: expect.objectContaining({ siteId: site.getId(), redirectPath: '/main/home/course/5' }),
            reset: true,
        });

        // The mock hasn't moved the router, so the test goes to the page itself. Another refusal
        // while the user is already there must not open it again.
        await Router.navigateByUrl(path);
        const error = await site.write('refused').catch(error => error);
        expect(navigate).toHaveBeenCalledOnce();
        expect(await CoreDomUtils.showErrorModal(error)).toBeNull();
    });

    it('is followed by the page that the app was loaded with', async () => {
        const siteId = CoreSites.getCurrentSiteId();
        // The account has to be logged out for good, so that loading it below ends in
        // SESSION_EXPIRED instead of a login.
        await CoreSites.logout({ forceLogout: true });
        const getParams = (): unknown => navigate.mock.lastCall?.at(1);

        // A second set of handlers begins with isStarting true, as after a launch. The first set
        // still answers too, but without the current page; the last call is the one of the new
        // set.
        openPagesOfSession();
        await CoreSites.loadSite(siteId);
        expect(getParams()).toMatchObject({ params: { siteId, redirectPath: '/main/home/course/5' } });

        // The app can be reloaded on the reconnect page itself. Then the target in that address is
        // kept, course/7 here, instead of the reconnect page becoming the target.
        await Router.navigateByUrl(`/login/reconnect?siteId=${siteId}&redirectPath=course/7`);
        await CoreSites.loadSite(siteId);
        expect(getParams()).toMatchObject({ params: { siteId, redirectPath: 'course/7' } });

        // The address names another account, so its target is not used for this one.
        await Router.navigateByUrl('/login/reconnect?siteId=other&redirectPath=course/8');
        await CoreSites.loadSite(siteId);
        expect(getParams()).toEqual({ params: { siteId }, reset: true });
    });

    it('comes when the site wants a newer app', async () => {
        // The version that the site asks for is far above the app's own.
        server.publicConfig = { tool_mobile_minimumversion: '99.0' };
        await CoreLoginCronHandler.execute();
        const button = await vi.waitUntil(
            () => document.querySelector<HTMLElement>('ion-alert:not(.overlay-hidden) .alert-button'),
            5000,
        );
        button.click();

        await vi.waitFor(() => expect(CoreSites.getCurrentSite()).toBeUndefined());
        // Nobody is signed in any more, and the check has to end quietly then too.
        await expect(CoreLoginCronHandler.execute()).resolves.toBeUndefined();
    });
});
