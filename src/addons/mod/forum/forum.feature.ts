import { makeEnvironmentProviders } from '@angular/core';
import { CoreContentLinksDelegate } from '@core/features/contentlinks/services/contentlinks-delegate';
import { provideActivityPage, registerActivityType } from '@core/features/course/activity-type';
import { registerModuleReminderClick } from '@core/features/course/reminders';
import { CorePushNotificationsDelegate } from '@core/features/pushnotifications/services/push-delegate';
import { CoreTagAreaDelegate } from '@core/features/tag/services/tag-area-delegate';
import { CanLeaveGuard } from '@core/guards/can-leave';
import { registerOutboxes } from '@core/services/outbox-job';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { onAppStart } from '@core/utils/feature';
import { MAIN_MENU_TAB_ROUTES, provideModuleRoutes } from '@core/utils/routes';
import { FORUM_COMPONENT } from './component';
import { DISCUSSIONS_TABLE, OFFLINE_SITE_SCHEMA, REPLIES_TABLE } from './services/database/offline';
import { AddonModForumDiscussionLinkHandler, AddonModForumPostLinkHandler } from './services/handlers/discussion-link';
import { AddonModForumModuleHandler, AddonModForumModuleHandlerService } from './services/handlers/module';
import { AddonModForumPrefetchHandler } from './services/handlers/prefetch';
import { AddonModForumPushClickHandler } from './services/handlers/push-click';
import { AddonModForumTagAreaHandler } from './services/handlers/tag-area';

const { PAGE_NAME } = AddonModForumModuleHandlerService;

export const AddonModForumModule = makeEnvironmentProviders([
    { provide: CORE_SITE_SCHEMAS, useValue: [OFFLINE_SITE_SCHEMA], multi: true },
    provideActivityPage(PAGE_NAME, async () => (await import('./components/index/index')).AddonModForumIndexComponent),
    provideModuleRoutes(MAIN_MENU_TAB_ROUTES, [
        {
            path: `${PAGE_NAME}/:courseId/:cmId/new/:timeCreated`,
            loadComponent: async () =>
                (await import('./pages/new-discussion/new-discussion')).AddonModForumNewDiscussionPage,
            canDeactivate: [CanLeaveGuard],
        },
        {
            path: `${PAGE_NAME}/:courseId/:cmId/:discussionId`,
            loadComponent: async () => (await import('./pages/discussion/discussion')).AddonModForumDiscussionPage,
            canDeactivate: [CanLeaveGuard],
        },
    ]),
    onAppStart(() => {
        registerActivityType({
            handler: AddonModForumModuleHandler.instance,
            downloads: AddonModForumPrefetchHandler.instance,
            instanceIdParam: 'f',
        });
        CoreContentLinksDelegate.registerHandler(AddonModForumDiscussionLinkHandler.instance);
        CoreContentLinksDelegate.registerHandler(AddonModForumPostLinkHandler.instance);
        CoreTagAreaDelegate.registerHandler(AddonModForumTagAreaHandler.instance);
        CorePushNotificationsDelegate.registerClickHandler(AddonModForumPushClickHandler.instance);
        registerOutboxes(
            [{ table: DISCUSSIONS_TABLE }, { table: REPLIES_TABLE }],
            async () => (await import('./services/forum-sync')).AddonModForumSync,
        );
        registerModuleReminderClick(FORUM_COMPONENT);
    }),
]);
