import { makeEnvironmentProviders } from '@angular/core';
import { CoreContentLinksDelegate } from '@core/features/contentlinks/services/contentlinks-delegate';
import { provideActivityPage, registerActivityType } from '@core/features/course/activity-type';
import { CorePushNotificationsDelegate } from '@core/features/pushnotifications/services/push-delegate';
import { CanLeaveGuard } from '@core/guards/can-leave';
import { registerOutboxes } from '@core/services/outbox-job';
import { CoreScreen } from '@core/services/screen';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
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
import { AddonModFeedbackModuleHandler, AddonModFeedbackModuleHandlerService } from './services/handlers/module';
import { AddonModFeedbackPrefetchHandler } from './services/handlers/prefetch';
import { AddonModFeedbackPushClickHandler } from './services/handlers/push-click';

const { PAGE_NAME } = AddonModFeedbackModuleHandlerService;
const PATH = `${PAGE_NAME}/:courseId/:cmId`;

const attemptRoute = {
    path: ':attemptId',
    loadComponent: async () => (await import('./pages/attempt/attempt')).AddonModFeedbackAttemptPage,
};

export const AddonModFeedbackModule = makeEnvironmentProviders([
    { provide: CORE_SITE_SCHEMAS, useValue: [OFFLINE_SITE_SCHEMA], multi: true },
    provideActivityPage(
        PAGE_NAME,
        async () => (await import('./components/index/index')).AddonModFeedbackIndexComponent,
    ),
    provideModuleRoutes(MAIN_MENU_TAB_ROUTES, [
        {
            path: `${PATH}/form`,
            loadComponent: async () => (await import('./pages/form/form')).AddonModFeedbackFormPage,
            canDeactivate: [CanLeaveGuard],
        },
        {
            path: `${PATH}/nonrespondents`,
            loadComponent: async () =>
                (await import('./pages/nonrespondents/nonrespondents')).AddonModFeedbackNonRespondentsPage,
        },
        {
            path: `${PATH}/attempts`,
            loadComponent: async () => (await import('./pages/attempts/attempts')).AddonModFeedbackAttemptsPage,
            children: conditionalRoutes([attemptRoute], () => CoreScreen.isTablet),
        },
        { ...attemptRoute, path: `${PATH}/attempt/:attemptId` },
        ...conditionalRoutes([{ ...attemptRoute, path: `${PATH}/attempts/:attemptId` }], () => CoreScreen.isMobile),
    ]),
    onAppStart(() => {
        registerActivityType({
            handler: AddonModFeedbackModuleHandler.instance,
            downloads: AddonModFeedbackPrefetchHandler.instance,
        });
        registerOutboxes(
            [{ table: FEEDBACK_TABLE_NAME }],
            async () => (await import('./services/feedback-sync')).AddonModFeedbackSync,
        );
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
