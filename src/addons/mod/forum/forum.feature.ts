import { makeEnvironmentProviders } from '@angular/core';
import { CoreContentLinksDelegate } from '@core/features/contentlinks/services/contentlinks-delegate';
import { provideActivityPage, registerActivityType } from '@core/features/course/activity-type';
import { registerModuleReminderClick } from '@core/features/course/reminders';
import { CorePushNotificationsDelegate } from '@core/features/pushnotifications/services/push-delegate';
import { CoreTagAreaDelegate } from '@core/features/tag/services/tag-area-delegate';
import { onAppStart } from '@core/utils/feature';
import { MAIN_MENU_TAB_ROUTES, provideModuleRoutes } from '@core/utils/routes';
import { FORUM_COMPONENT } from './component';
import { AddonModForumDiscussionLinkHandler } from './services/handlers/discussion-link';
import { AddonModForumModuleHandler, AddonModForumModuleHandlerService } from './services/handlers/module';
import { AddonModForumPrefetchHandler } from './services/handlers/prefetch';
import { AddonModForumPushClickHandler } from './services/handlers/push-click';
import { AddonModForumTagAreaHandler } from './services/handlers/tag-area';

const { PAGE_NAME } = AddonModForumModuleHandlerService;

export const AddonModForumModule = makeEnvironmentProviders([
    provideActivityPage(PAGE_NAME, async () => (await import('./components/index/index')).AddonModForumIndexComponent),
    provideModuleRoutes(MAIN_MENU_TAB_ROUTES, [
        {
            path: `${PAGE_NAME}/:courseId/:cmId/:discussionId`,
            loadComponent: async () => (await import('./pages/discussion/discussion')).AddonModForumDiscussionPage,
        },
    ]),
    onAppStart(() => {
        registerActivityType({
            handler: AddonModForumModuleHandler.instance,
            downloads: AddonModForumPrefetchHandler.instance,
            instanceIdParam: 'f',
        });
        CoreContentLinksDelegate.registerHandler(AddonModForumDiscussionLinkHandler.instance);
        CoreTagAreaDelegate.registerHandler(AddonModForumTagAreaHandler.instance);
        CorePushNotificationsDelegate.registerClickHandler(AddonModForumPushClickHandler.instance);
        registerModuleReminderClick(FORUM_COMPONENT);
    }),
]);
