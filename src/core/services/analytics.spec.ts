/*
 * Checks which events get through the analytics service to its handlers, using a fake sites
 * provider and three handlers registered once for all the tests. One handler fails, one records
 * into `events`, and one is disabled, so each event that passes is recorded a single time. The
 * order of the tests matters little, as `events` and `signedIn` are reset before each, but
 * settings and handlers are shared and last.
 */
import { CoreConstants } from '@core/constants';
import { CoreEvents } from '@core/singletons/events';
import { useApp } from '../../testing/unit/app';
import { CoreAnalytics, type AnalyticsEvent, CoreAnalyticsEventType, type AnalyticsHandler } from './analytics';
import { CoreApp } from './app';
import { CoreConfig } from './config';
import { CoreSitesProvider } from './sites';

describe('analytics', () => {
    const site = {
        id: 'site1',
        getId: () => site.id,
        isFeatureDisabled: () => false,
        createSiteUrl: (path: string) => `https://site.example${path}`,
        containsUrl: (url: string) => url.startsWith('https://site.example'),
    };
    // The methods read `signedIn` at the time of the call, so a test can end or resume the session
    // by changing that flag.
    const sites = {
        signedIn: true,
        getCurrentSite: () => (sites.signedIn ? site : undefined),
        getCurrentSiteId: () => (sites.signedIn ? site.id : ''),
    };
    useApp([{ provide: CoreSitesProvider, useValue: sites }]);

    let events: unknown[] = [];
    // `options` is spread last and so can replace the recording `logEvent` or the `isEnabled` that
    // agrees.
    const handler = (name: string, options: Partial<AnalyticsHandler> = {}): AnalyticsHandler => ({
        name,
        isEnabled: async () => true,
        logEvent: async event => void events.push(event),
        ...options,
    });
    const link: AnalyticsEvent = { type: CoreAnalyticsEventType.OPEN_LINK, link: 'https://elsewhere.example' };
    const view = (url: string): AnalyticsEvent => ({
        type: CoreAnalyticsEventType.VIEW_ITEM,
        ws: '',
        name: 'Page',
        url,
    });

    beforeAll(async () => {
        await Promise.all([CoreApp.initializeDatabase(), CoreConfig.initialize(), CoreConfig.initializeDatabase()]);
        vi.spyOn(console, 'error').mockReturnValue();

        const failing = async (): Promise<never> => {
            throw new Error('No connection');
        };
        expect(CoreAnalytics.hasHandlers()).toBe(false);
        CoreAnalytics.registerHandler(handler('failing', { logEvent: failing, enableAnalytics: failing }));
        CoreAnalytics.registerHandler(handler('counting'));
        CoreAnalytics.registerHandler(handler('disabled', { isEnabled: async () => false }));
        // `logEvent` reads the enabled handlers without waiting for them, so they must be settled
        // before the first test.
        await CoreAnalytics.handlersInitPromise;
    });

    beforeEach(() => {
        events = [];
        sites.signedIn = true;
    });

    afterAll(() => {
        vi.restoreAllMocks();
    });

    it('reaches the handlers with the site, whatever one of them does', async () => {
        await CoreAnalytics.logEvent(link);
        // A path from the site's root is completed with the site's address before the handlers see
        // it.
        await CoreAnalytics.logEvent(view('/mod/page/view.php?id=1'));

        expect(events).toEqual([
            { ...link, siteId: 'site1' },
            { ...view('https://site.example/mod/page/view.php?id=1'), siteId: 'site1' },
        ]);
        // The service adds the site id to a copy. If it wrote to its argument, this shared
        // constant would carry the id into later tests.
        expect(link).not.toHaveProperty('siteId');
    });

    it("keeps other sites' pages to itself", async () => {
        await CoreAnalytics.logEvent(view('https://other.example/mod/page/view.php?id=1'));

        expect(events).toEqual([]);
    });

    it('respects the user, and the end of the session', async () => {
        // The setting is turned off for one event and on again at once, so that the next two are
        // held back by other reasons: no current site, then the logout.
        await CoreConfig.set(CoreConstants.SETTINGS_ANALYTICS_ENABLED, 0);
        await CoreAnalytics.logEvent(link);
        await CoreConfig.set(CoreConstants.SETTINGS_ANALYTICS_ENABLED, 1);

        sites.signedIn = false;
        await CoreAnalytics.logEvent(link);

        CoreEvents.trigger(CoreEvents.LOGOUT, { siteId: 'site1' }, 'site1');
        sites.signedIn = true;
        await CoreAnalytics.logEvent(link);
        expect(events).toEqual([]);

        // Being signed in again isn't enough after the logout; events arrive once the handlers
        // have been updated.
        await CoreAnalytics.updateHandlers();
        await CoreAnalytics.logEvent(link);
        expect(events).toHaveLength(1);
    });

    it('tells every handler about the choice', async () => {
        const enableAnalytics = vi.fn(async () => undefined);
        // This handler is disabled and must still hear the choice, because the service tells all
        // registered handlers and not just the enabled ones. The rejection of the failing handler
        // is caught in the service, so the call below resolves.
        CoreAnalytics.registerHandler(handler('told', { isEnabled: async () => false, enableAnalytics }));

        await CoreAnalytics.enableAnalytics(false);

        expect(enableAnalytics).toHaveBeenCalledWith(false);
    });
});
