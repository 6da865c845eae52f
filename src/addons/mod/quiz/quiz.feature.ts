import { makeEnvironmentProviders } from '@angular/core';
import { CoreContentLinksModuleGradeHandler } from '@core/features/contentlinks/classes/module-grade-handler';
import { CoreContentLinksDelegate } from '@core/features/contentlinks/services/contentlinks-delegate';
import { provideActivityPage, registerActivityType } from '@core/features/course/activity-type';
import { CorePushNotificationsDelegate } from '@core/features/pushnotifications/services/push-delegate';
import { CanLeaveGuard } from '@core/guards/can-leave';
import { registerOutboxes } from '@core/services/outbox-job';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { onAppStart } from '@core/utils/feature';
import { MAIN_MENU_TAB_ROUTES, provideModuleRoutes } from '@core/utils/routes';
import { AddonModQuizAccessOfflineAttemptsHandler } from './accessrules/offline-attempts';
import { AddonModQuizAccessOpenCloseDateHandler } from './accessrules/open-close-date';
import { AddonModQuizAccessPasswordHandler } from './accessrules/password';
import { AddonModQuizAccessTimeLimitHandler } from './accessrules/time-limit';
import { UNATTENDED_RULES } from './accessrules/unattended';
import { AddonModQuizAccessRuleDelegate } from './services/access-rules-delegate';
import { ATTEMPTS_TABLE_NAME, SITE_SCHEMA, TYPED_ANSWERS_TABLE_NAME } from './services/database/offline';
import { AddonModQuizModuleHandler, AddonModQuizModuleHandlerService } from './services/handlers/module';
import { AddonModQuizPrefetchHandler } from './services/handlers/prefetch';
import { AddonModQuizPushClickHandler } from './services/handlers/push-click';
import { AddonModQuizReviewLinkHandler } from './services/handlers/review-link';

const { PAGE_NAME } = AddonModQuizModuleHandlerService;

export const AddonModQuizModule = makeEnvironmentProviders([
    { provide: CORE_SITE_SCHEMAS, useValue: [SITE_SCHEMA], multi: true },
    provideActivityPage(PAGE_NAME, async () => (await import('./components/index/index')).AddonModQuizIndexComponent),
    provideModuleRoutes(MAIN_MENU_TAB_ROUTES, [
        {
            path: `${PAGE_NAME}/:courseId/:cmId/player`,
            loadComponent: async () => (await import('./pages/player/player')).AddonModQuizPlayerPage,
            canDeactivate: [CanLeaveGuard],
        },
        {
            path: `${PAGE_NAME}/:courseId/:cmId/attempt/:attemptId`,
            loadComponent: async () => (await import('./pages/attempt/attempt')).AddonModQuizAttemptPage,
        },
        {
            path: `${PAGE_NAME}/:courseId/:cmId/review/:attemptId`,
            loadComponent: async () => (await import('./pages/review/review')).AddonModQuizReviewPage,
        },
    ]),
    onAppStart(() => {
        registerActivityType({
            handler: AddonModQuizModuleHandler.instance,
            downloads: AddonModQuizPrefetchHandler.instance,
            instanceIdParam: 'q',
        });

        const gradeLinks = new CoreContentLinksModuleGradeHandler('AddonModQuiz', 'quiz');
        CoreContentLinksDelegate.registerHandler(
            Object.assign(gradeLinks, { name: 'AddonModQuizGradeLinkHandler', canReview: false }),
        );
        CoreContentLinksDelegate.registerHandler(AddonModQuizReviewLinkHandler.instance);
        CorePushNotificationsDelegate.registerClickHandler(AddonModQuizPushClickHandler.instance);

        [
            ...UNATTENDED_RULES,
            AddonModQuizAccessOfflineAttemptsHandler.instance,
            AddonModQuizAccessOpenCloseDateHandler.instance,
            AddonModQuizAccessPasswordHandler.instance,
            AddonModQuizAccessTimeLimitHandler.instance,
        ].forEach(rule => AddonModQuizAccessRuleDelegate.registerHandler(rule));

        registerOutboxes(
            [{ table: ATTEMPTS_TABLE_NAME }, { table: TYPED_ANSWERS_TABLE_NAME }],
            async () => (await import('./services/quiz-sync')).AddonModQuizSync,
        );
    }),
]);
