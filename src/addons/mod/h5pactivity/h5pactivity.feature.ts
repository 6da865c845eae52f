import { makeEnvironmentProviders } from '@angular/core';
import { CoreContentLinksDelegate } from '@core/features/contentlinks/services/contentlinks-delegate';
import { provideActivityPage, registerActivityType } from '@core/features/course/activity-type';
import type { H5PTrackingMessage } from '@core/features/h5p/classes/played-content';
import { XAPI_STATEMENTS, XAPI_STATES } from '@core/features/xapi/waiting-rows';
import { CoreFramedPages } from '@core/services/framed-pages';
import { registerOutboxes } from '@core/services/outbox-job';
import { onAppStart } from '@core/utils/feature';
import { MAIN_MENU_TAB_ROUTES, provideModuleRoutes } from '@core/utils/routes';
import { AddonModH5PActivityModuleHandler, AddonModH5PActivityModuleHandlerService } from './services/handlers/module';
import { AddonModH5PActivityPrefetchHandler } from './services/handlers/prefetch';
import { AddonModH5PActivityReportLinkHandler } from './services/handlers/report-link';
import type { AboutTracking } from './services/keep-tracking';

const { PAGE_NAME } = AddonModH5PActivityModuleHandlerService;
const PATH = `${PAGE_NAME}/:courseId/:cmId`;

export const AddonModH5PActivityModule = makeEnvironmentProviders([
    provideActivityPage(
        PAGE_NAME,
        async () => (await import('./components/index/index')).AddonModH5PActivityIndexComponent,
    ),
    provideModuleRoutes(MAIN_MENU_TAB_ROUTES, [
        {
            path: `${PATH}/users`,
            loadComponent: async () =>
                (await import('./pages/users-attempts/users-attempts')).AddonModH5PActivityUsersAttemptsPage,
        },
        {
            path: `${PATH}/userattempts/:userId`,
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
        registerActivityType({
            handler: AddonModH5PActivityModuleHandler.instance,
            downloads: AddonModH5PActivityPrefetchHandler.instance,
            isEnabledOnSite: async siteId =>
                (await import('./services/h5pactivity')).AddonModH5PActivity.isPluginEnabled(siteId),
        });
        CoreContentLinksDelegate.registerHandler(AddonModH5PActivityReportLinkHandler.instance);
        registerOutboxes(
            [XAPI_STATEMENTS, XAPI_STATES],
            async () => (await import('./services/h5pactivity-sync')).AddonModH5PActivitySync,
        );
        CoreFramedPages.registerProgram<Partial<H5PTrackingMessage>, AboutTracking>('h5p', async result =>
            (await import('./services/keep-tracking')).keepTracking(result),
        );
    }),
]);
