/*
 * Hooks the feedback activity into the app: its type, its routes, and its handlers for links and
 * notifications. Screens and sync code sit behind dynamic imports and load on demand, while the
 * handlers are imported at once, since a link or a notification can lead here before a page of the
 * activity was opened. The routes share one path prefix, and the one for a single attempt is
 * reused in three places. Screen size decides whether an attempt opens inside the list or as a
 * page of its own.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { CoreConstants } from '@core/constants';
import { CoreContentLinksDelegate } from '@core/features/contentlinks/services/contentlinks-delegate';
import { provideActivityType } from '@core/features/course/activity-type';
import { ACTIVITY_FEATURES } from '@core/features/course/classes/module-base-handler';
import { CorePushNotificationsDelegate } from '@core/features/pushnotifications/services/push-delegate';
import { renewedPageRoute } from '@core/components/renewed-page/renewed-page';
import { CanLeaveGuard } from '@core/guards/can-leave';
import { CoreScreen } from '@core/services/screen';
import { onAppStart } from '@core/utils/feature';
import { conditionalRoutes, MAIN_MENU_TAB_ROUTES, provideModuleRoutes } from '@core/utils/routes';
import { FEEDBACK_TABLE_NAME, OFFLINE_SITE_SCHEMA } from './services/database/offline';
import {
    AddonModFeedbackAnalysisLinkHandler,
    AddonModFeedbackCompleteLinkHandler,
    AddonModFeedbackPrintLinkHandler,
    AddonModFeedbackShowEntriesLinkHandler,
    AddonModFeedbackShowNonRespondentsLinkHandler,
} from './services/handlers/links';
import { AddonModFeedbackPrefetchHandler } from './services/handlers/prefetch';
import { AddonModFeedbackPushClickHandler } from './services/handlers/push-click';

/**
 * With course 7 and module 50 this matches `mod_feedback/7/50`; the pages read both numbers from
 * the route.
 */
const PATH = 'mod_feedback/:courseId/:cmId';

/**
 * Spread into the routes below. Where a longer path is needed, `path` has to come after the
 * spread, or `:attemptId` alone would win.
 */
const attemptRoute = {
    path: ':attemptId',
    loadComponent: async () => (await import('./pages/attempt/attempt')).AddonModFeedbackAttemptPage,
};

export const AddonModFeedbackModule = makeEnvironmentProviders([
    provideActivityType({
        name: 'AddonModFeedback',
        modName: 'feedback',
        supportedFeatures: {
            ...ACTIVITY_FEATURES,
            [CoreConstants.FEATURE_GROUPS]: true,
            [CoreConstants.FEATURE_MOD_PURPOSE]: CoreConstants.MOD_PURPOSE_COMMUNICATION,
        },
        loadScreen: async () => (await import('./components/index/index')).AddonModFeedbackIndexComponent,
        // A function, so that the instance is asked for when `downloads` is called and not while
        // this constant is built.
        downloads: () => AddonModFeedbackPrefetchHandler.instance,
        schemas: [OFFLINE_SITE_SCHEMA],
        outboxes: [{ table: FEEDBACK_TABLE_NAME }],
        loadSync: async () => (await import('./services/feedback-sync')).AddonModFeedbackSync,
    }),
    provideModuleRoutes(MAIN_MENU_TAB_ROUTES, [
        {
            path: `${PATH}/form`,
            ...renewedPageRoute(
                ['page', 'preview'],
                async () => (await import('./pages/form/form')).AddonModFeedbackFormPage,
            ),
            canDeactivate: [CanLeaveGuard],
        },
        {
            path: `${PATH}/nonrespondents`,
            loadComponent: async () =>
                (await import('./pages/nonrespondents/nonrespondents')).AddonModFeedbackNonRespondentsPage,
        },
        {
            path: `${PATH}/attempts`,
            // On tablets `attempts/12` is a child of this page and shows beside the list. On
            // phones the last route takes the same address as a full page, so links needn't know
            // the screen size.
            loadComponent: async () => (await import('./pages/attempts/attempts')).AddonModFeedbackAttemptsPage,
            children: conditionalRoutes([attemptRoute], () => CoreScreen.isTablet),
        },
        { ...attemptRoute, path: `${PATH}/attempt/:attemptId` },
        ...conditionalRoutes([{ ...attemptRoute, path: `${PATH}/attempts/:attemptId` }], () => CoreScreen.isMobile),
    ]),
    onAppStart(() => {
        [
            AddonModFeedbackAnalysisLinkHandler,
            AddonModFeedbackCompleteLinkHandler,
            AddonModFeedbackPrintLinkHandler,
            AddonModFeedbackShowEntriesLinkHandler,
            AddonModFeedbackShowNonRespondentsLinkHandler,
        ].forEach(handler => CoreContentLinksDelegate.registerHandler(handler));
        CorePushNotificationsDelegate.registerClickHandler(AddonModFeedbackPushClickHandler.instance);
    }),
]);
