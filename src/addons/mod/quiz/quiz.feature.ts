/*
 * Makes quizzes known to the app as one set of environment providers. The activity type says how
 * to show, download and sync a quiz, the routes lead to its pages, and the start hook hands link,
 * push and rule handlers to their delegates. Screen, pages and sync service come through dynamic
 * imports, so their code loads when it is first asked for. The handlers are imported statically
 * because the start hook registers their instances straight away.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { CoreConstants } from '@core/constants';
import { CoreContentLinksModuleGradeHandler } from '@core/features/contentlinks/classes/module-grade-handler';
import { CoreContentLinksDelegate } from '@core/features/contentlinks/services/contentlinks-delegate';
import { provideActivityType } from '@core/features/course/activity-type';
import { ACTIVITY_FEATURES } from '@core/features/course/classes/module-base-handler';
import { CorePushNotificationsDelegate } from '@core/features/pushnotifications/services/push-delegate';
import { CanLeaveGuard } from '@core/guards/can-leave';
import { onAppStart } from '@core/utils/feature';
import { MAIN_MENU_TAB_ROUTES, provideModuleRoutes } from '@core/utils/routes';
import { AddonModQuizAccessOfflineAttemptsHandler } from './accessrules/offline-attempts';
import { AddonModQuizAccessOpenCloseDateHandler } from './accessrules/open-close-date';
import { AddonModQuizAccessPasswordHandler } from './accessrules/password';
import { AddonModQuizAccessTimeLimitHandler } from './accessrules/time-limit';
import { UNATTENDED_RULES } from './accessrules/unattended';
import { AddonModQuizAccessRuleDelegate } from './services/access-rules-delegate';
import { ATTEMPTS_TABLE_NAME, SITE_SCHEMA, TYPED_ANSWERS_TABLE_NAME } from './services/database/offline';
import { AddonModQuizPrefetchHandler } from './services/handlers/prefetch';
import { AddonModQuizPushClickHandler } from './services/handlers/push-click';
import { AddonModQuizReviewLinkHandler } from './services/handlers/review-link';

export const AddonModQuizModule = makeEnvironmentProviders([
    provideActivityType({
        name: 'AddonModQuiz',
        modName: 'quiz',
        supportedFeatures: {
            ...ACTIVITY_FEATURES,
            [CoreConstants.FEATURE_GRADE_HAS_GRADE]: true,
            [CoreConstants.FEATURE_GRADE_OUTCOMES]: true,
            [CoreConstants.FEATURE_MOD_PURPOSE]: CoreConstants.MOD_PURPOSE_ASSESSMENT,
        },
        // The import sits inside the function, since a static one would pull the screen into the
        // code that loads with this list.
        loadScreen: async () => (await import('./components/index/index')).AddonModQuizIndexComponent,
        // A function, so that the handler's instance is looked up when downloads are needed and
        // not while this list is being built.
        downloads: () => AddonModQuizPrefetchHandler.instance,
        instanceIdParam: 'q',
        schemas: [SITE_SCHEMA],
        outboxes: [{ table: ATTEMPTS_TABLE_NAME }, { table: TYPED_ANSWERS_TABLE_NAME }],
        // The prefetch handler imports the same module on demand before it downloads. A static
        // import here would undo that for both.
        loadSync: async () => (await import('./services/quiz-sync')).AddonModQuizSync,
    }),
    provideModuleRoutes(MAIN_MENU_TAB_ROUTES, [
        {
            path: 'mod_quiz/:courseId/:cmId/player',
            // Of the three pages, only this one has a guard on leaving. Its path names no attempt,
            // unlike the two below.
            loadComponent: async () => (await import('./pages/player/player')).AddonModQuizPlayerPage,
            canDeactivate: [CanLeaveGuard],
        },
        {
            path: 'mod_quiz/:courseId/:cmId/attempt/:attemptId',
            loadComponent: async () => (await import('./pages/attempt/attempt')).AddonModQuizAttemptPage,
        },
        {
            path: 'mod_quiz/:courseId/:cmId/review/:attemptId',
            loadComponent: async () => (await import('./pages/review/review')).AddonModQuizReviewPage,
        },
    ]),
    onAppStart(() => {
        const gradeLinks = new CoreContentLinksModuleGradeHandler('AddonModQuiz', 'quiz');
        // `Object.assign` changes the instance itself and returns it, so the delegate gets an
        // object that still has the class's methods. A spread copy would lose those on the
        // prototype.
        CoreContentLinksDelegate.registerHandler(
            Object.assign(gradeLinks, { name: 'AddonModQuizGradeLinkHandler', canReview: false }),
        );
        CoreContentLinksDelegate.registerHandler(AddonModQuizReviewLinkHandler.instance);
        CorePushNotificationsDelegate.registerClickHandler(AddonModQuizPushClickHandler.instance);

        // The delegate finds a rule by its `ruleName`, which has to match the name that the site
        // lists for the quiz. For a name without a handler, the preflight calls first wait until
        // the site's plug-ins are loaded.
        [
            ...UNATTENDED_RULES,
            AddonModQuizAccessOfflineAttemptsHandler.instance,
            AddonModQuizAccessOpenCloseDateHandler.instance,
            AddonModQuizAccessPasswordHandler.instance,
            AddonModQuizAccessTimeLimitHandler.instance,
        ].forEach(rule => AddonModQuizAccessRuleDelegate.registerHandler(rule));
    }),
]);
