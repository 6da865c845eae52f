/*
 * Makes the H5P activity known to the app: as an activity type, with three routes for its reports,
 * and with two handlers registered at the start. The screen, the pages and most services stand
 * behind import(), so their code is loaded when first needed. Importing them at the top instead
 * would bring them into the start of the app.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { CoreConstants } from '@core/constants';
import { CoreContentLinksDelegate } from '@core/features/contentlinks/services/contentlinks-delegate';
import { provideActivityType } from '@core/features/course/activity-type';
import { ACTIVITY_FEATURES } from '@core/features/course/classes/module-base-handler';
import type { H5PTrackingMessage } from '@core/features/h5p/classes/played-content';
import { XAPI_STATEMENTS, XAPI_STATES } from '@core/features/xapi/waiting-rows';
import { CoreFramedPages } from '@core/services/framed-pages';
import { onAppStart } from '@core/utils/feature';
import { MAIN_MENU_TAB_ROUTES, provideModuleRoutes } from '@core/utils/routes';
import { AddonModH5PActivityPrefetchHandler } from './services/handlers/prefetch';
import { AddonModH5PActivityReportLinkHandler } from './services/handlers/report-link';
import type { AboutTracking } from './services/keep-tracking';

/**
 * The pages read courseId and cmId by exactly these names, as they do userId and attemptId below.
 * A renamed parameter has to be changed there, too.
 */
const PATH = 'mod_h5pactivity/:courseId/:cmId';

export const AddonModH5PActivityModule = makeEnvironmentProviders([
    provideActivityType({
        name: 'AddonModH5PActivity',
        modName: 'h5pactivity',
        supportedFeatures: {
            ...ACTIVITY_FEATURES,
            [CoreConstants.FEATURE_GRADE_HAS_GRADE]: true,
            [CoreConstants.FEATURE_MOD_PURPOSE]: CoreConstants.MOD_PURPOSE_CONTENT,
        },
        loadScreen: async () => (await import('./components/index/index')).AddonModH5PActivityIndexComponent,
        // The handler's class is imported at the top, but its instance is only asked for when the
        // function is called.
        downloads: () => AddonModH5PActivityPrefetchHandler.instance,
        isEnabledOnSite: async siteId =>
            (await import('./services/h5pactivity')).AddonModH5PActivity.isPluginEnabled(siteId),
        outboxes: [XAPI_STATEMENTS, XAPI_STATES],
        loadSync: async () => (await import('./services/h5pactivity-sync')).AddonModH5PActivitySync,
    }),
    provideModuleRoutes(MAIN_MENU_TAB_ROUTES, [
        {
            path: `${PATH}/users`,
            loadComponent: async () =>
                (await import('./pages/users-attempts/users-attempts')).AddonModH5PActivityUsersAttemptsPage,
        },
        {
            path: `${PATH}/userattempts/:userId`,
            // The page of all participants and the page of one person lead on by relative paths,
            // so these routes have to stay siblings.
            loadComponent: async () =>
                (await import('./pages/user-attempts/user-attempts')).AddonModH5PActivityUserAttemptsPage,
        },
        {
            path: `${PATH}/attemptresults/:attemptId`,
            loadComponent: async () =>
                (await import('./pages/attempt-results/attempt-results')).AddonModH5PActivityAttemptResultsPage,
        },
    ]),
    onAppStart(() => {
        CoreContentLinksDelegate.registerHandler(AddonModH5PActivityReportLinkHandler.instance);
        // AboutTracking is imported as a type only. The code of keep-tracking is loaded with the
        // first result that arrives.
        CoreFramedPages.registerProgram<Partial<H5PTrackingMessage>, AboutTracking>('h5p', async result =>
            (await import('./services/keep-tracking')).keepTracking(result),
        );
    }),
]);
