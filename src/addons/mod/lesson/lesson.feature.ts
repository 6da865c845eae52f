import { makeEnvironmentProviders } from '@angular/core';
import { CoreContentLinksDelegate } from '@core/features/contentlinks/services/contentlinks-delegate';
import { provideActivityPage, registerActivityType } from '@core/features/course/activity-type';
import { CorePushNotificationsDelegate } from '@core/features/pushnotifications/services/push-delegate';
import { CanLeaveGuard } from '@core/guards/can-leave';
import { registerOutboxes } from '@core/services/outbox-job';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { onAppStart } from '@core/utils/feature';
import { MAIN_MENU_TAB_ROUTES, provideModuleRoutes } from '@core/utils/routes';
import { FINISHED_TABLE, SITE_SCHEMA, STEPS_TABLE } from './services/database/offline';
import {
    AddonModLessonGradeLinkHandler,
    AddonModLessonIndexLinkHandler,
    AddonModLessonReportLinkHandler,
} from './services/handlers/links';
import { AddonModLessonModuleHandler, AddonModLessonModuleHandlerService } from './services/handlers/module';
import { AddonModLessonPrefetchHandler } from './services/handlers/prefetch';
import { AddonModLessonPushClickHandler } from './services/handlers/push-click';

const { PAGE_NAME } = AddonModLessonModuleHandlerService;

export const AddonModLessonModule = makeEnvironmentProviders([
    { provide: CORE_SITE_SCHEMAS, useValue: [SITE_SCHEMA], multi: true },
    provideActivityPage(PAGE_NAME, async () => (await import('./components/index/index')).AddonModLessonIndexComponent),
    provideModuleRoutes(MAIN_MENU_TAB_ROUTES, [
        {
            path: `${PAGE_NAME}/:courseId/:cmId/player`,
            loadComponent: async () => (await import('./pages/player/player')).AddonModLessonPlayerPage,
            canDeactivate: [CanLeaveGuard],
        },
        {
            path: `${PAGE_NAME}/:courseId/:cmId/user-retake/:userId`,
            loadComponent: async () => (await import('./pages/user-retake/user-retake')).AddonModLessonUserRetakePage,
        },
    ]),
    onAppStart(() => {
        registerActivityType({
            handler: AddonModLessonModuleHandler.instance,
            downloads: AddonModLessonPrefetchHandler.instance,
        });
        registerOutboxes(
            [{ table: STEPS_TABLE }, { table: FINISHED_TABLE }],
            async () => (await import('./services/lesson-sync')).AddonModLessonSync,
        );
        [AddonModLessonGradeLinkHandler, AddonModLessonIndexLinkHandler, AddonModLessonReportLinkHandler].forEach(
            handler => CoreContentLinksDelegate.registerHandler(handler),
        );
        CorePushNotificationsDelegate.registerClickHandler(AddonModLessonPushClickHandler.instance);
    }),
]);
