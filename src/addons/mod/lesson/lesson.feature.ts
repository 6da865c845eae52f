/*
 * Describes the lesson activity to the app as one set of providers. The first part says what the
 * activity supports, how it is downloaded and which tables hold work that still has to go out. The
 * second adds the player and the page with one person's attempts as routes of the main menu tabs.
 * The third registers the link handlers and the push handler when the app starts. Screens and the
 * sync service come through dynamic imports, while the handlers and the database schema are
 * imported directly.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { CoreConstants } from '@core/constants';
import { CoreContentLinksDelegate } from '@core/features/contentlinks/services/contentlinks-delegate';
import { provideActivityType } from '@core/features/course/activity-type';
import { ACTIVITY_FEATURES } from '@core/features/course/classes/module-base-handler';
import { CorePushNotificationsDelegate } from '@core/features/pushnotifications/services/push-delegate';
import { CanLeaveGuard } from '@core/guards/can-leave';
import { onAppStart } from '@core/utils/feature';
import { MAIN_MENU_TAB_ROUTES, provideModuleRoutes } from '@core/utils/routes';
import { FINISHED_TABLE, SITE_SCHEMA, STEPS_TABLE, WRITTEN_PLACES } from './services/database/offline';
import {
    AddonModLessonGradeLinkHandler,
    AddonModLessonIndexLinkHandler,
    AddonModLessonReportLinkHandler,
} from './services/handlers/links';
import { AddonModLessonPrefetchHandler } from './services/handlers/prefetch';
import { AddonModLessonPushClickHandler } from './services/handlers/push-click';

export const AddonModLessonModule = makeEnvironmentProviders([
    provideActivityType({
        name: 'AddonModLesson',
        modName: 'lesson',
        supportedFeatures: {
            ...ACTIVITY_FEATURES,
            [CoreConstants.FEATURE_GRADE_HAS_GRADE]: true,
            [CoreConstants.FEATURE_GRADE_OUTCOMES]: true,
            [CoreConstants.FEATURE_MOD_PURPOSE]: CoreConstants.MOD_PURPOSE_ASSESSMENT,
        },
        // The component is imported only when this function is called, so its code isn't needed to
        // evaluate the providers.
        loadScreen: async () => (await import('./components/index/index')).AddonModLessonIndexComponent,
        // A function, so that `instance` is read on request and not while this constant is being
        // built.
        downloads: () => AddonModLessonPrefetchHandler.instance,
        schemas: [SITE_SCHEMA],
        outboxes: [{ table: STEPS_TABLE }, { table: FINISHED_TABLE }, WRITTEN_PLACES],
        loadSync: async () => (await import('./services/lesson-sync')).AddonModLessonSync,
    }),
    provideModuleRoutes(MAIN_MENU_TAB_ROUTES, [
        {
            path: 'mod_lesson/:courseId/:cmId/player',
            // Only this route has a leave guard, because answers can be lost here. The retake page
            // below just shows what was done.
            loadComponent: async () => (await import('./pages/player/player')).AddonModLessonPlayerPage,
            canDeactivate: [CanLeaveGuard],
        },
        {
            path: 'mod_lesson/:courseId/:cmId/user-retake/:userId',
            loadComponent: async () => (await import('./pages/user-retake/user-retake')).AddonModLessonUserRetakePage,
        },
    ]),
    onAppStart(() => {
        // These three are registered as they are, whereas the push handler below is handed over
        // through its `instance`.
        [AddonModLessonGradeLinkHandler, AddonModLessonIndexLinkHandler, AddonModLessonReportLinkHandler].forEach(
            handler => CoreContentLinksDelegate.registerHandler(handler),
        );
        CorePushNotificationsDelegate.registerClickHandler(AddonModLessonPushClickHandler.instance);
    }),
]);
