/*
 * Ties the forum into the app through one set of environment providers: its offline tables, its
 * routes and the handlers that other features call. One factory builds the routes for the
 * discussion page and the form for a new discussion, and four mounts reuse it with different paths
 * and a check of the screen size. The handlers are registered in the callback given to onAppStart.
 * Page components, the sync service and the forum service come through dynamic imports, so their
 * code is loaded when a route or callback first needs it.
 */
import { makeEnvironmentProviders } from '@angular/core';
import type { Routes } from '@angular/router';
import { CoreContentLinksDelegate } from '@core/features/contentlinks/services/contentlinks-delegate';
import { provideActivityPage, registerActivityType } from '@core/features/course/activity-type';
import { CONTENTS_PAGE_NAME } from '@core/features/course/constants';
import { CorePushNotificationsDelegate } from '@core/features/pushnotifications/services/push-delegate';
import { registerRatedResponse } from '@core/features/rating/services/rated-responses';
import { CoreTagAreaDelegate } from '@core/features/tag/services/tag-area-delegate';
import { CanLeaveGuard } from '@core/guards/can-leave';
import { registerOutboxes } from '@core/services/outbox-job';
import { CoreScreen } from '@core/services/screen';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { FORUM_RATINGS } from '@core/site-protocol/forum';
import { onAppStart } from '@core/utils/feature';
import {
    conditionalRoutes,
    COURSE_CONTENTS_ROUTES,
    COURSE_INDEX_ROUTES,
    MAIN_MENU_TAB_ROUTES,
    provideModuleRoutes,
} from '@core/utils/routes';
import { PATH_IN_COURSE } from './component';
import { DISCUSSIONS_TABLE, OFFLINE_SITE_SCHEMA, REPLIES_TABLE } from './services/database/offline';
import { AddonModForumDiscussionLinkHandler, AddonModForumPostLinkHandler } from './services/handlers/discussion-link';
import { AddonModForumModuleHandler, AddonModForumModuleHandlerService } from './services/handlers/module';
import { AddonModForumPrefetchHandler } from './services/handlers/prefetch';
import { AddonModForumPushClickHandler } from './services/handlers/push-click';
import { AddonModForumTagAreaHandler } from './services/handlers/tag-area';

/**
 * Shared by the activity page and the phone routes below, so both sit under the same path.
 */
const { PAGE_NAME } = AddonModForumModuleHandlerService;

/** The pages that the list of discussions leads to: beside it on tablets, in its place on phones. */
const getItemRoutes = (path = '', discussionsPathPrefix = ''): Routes => [
    // Without the second one, "new" would be taken for a discussion on the way up from the first one.
    ...['new/:timeCreated', 'new'].map(form => ({
        path: `${path}${form}`,
        // The guard asks the page before the user leaves. The prefix travels in the route's data
        // because a page can't tell from its own path where the list is mounted.
        loadComponent: async () =>
            (await import('./pages/new-discussion/new-discussion')).AddonModForumNewDiscussionPage,
        canDeactivate: [CanLeaveGuard],
        data: { discussionsPathPrefix, isForm: true },
    })),
    {
        path: `${path}:discussionId`,
        // This parameter matches any single segment, "new" included, and the router takes the
        // first route that fits. So this entry has to stay behind the two form routes.
        loadComponent: async () => (await import('./pages/discussion/discussion')).AddonModForumDiscussionPage,
        canDeactivate: [CanLeaveGuard],
        data: { discussionsPathPrefix },
    },
];

/**
 * Each mount is given the path to put in front of the pages and, inside a course, the prefix for
 * their data. The two differ on phones in the course index: the path there starts with
 * CONTENTS_PAGE_NAME, while the prefix stays PATH_IN_COURSE as on tablets.
 */
export const AddonModForumModule = makeEnvironmentProviders([
    { provide: CORE_SITE_SCHEMAS, useValue: [OFFLINE_SITE_SCHEMA], multi: true },
    provideActivityPage(PAGE_NAME, async () => (await import('./components/index/index')).AddonModForumIndexComponent, {
        children: conditionalRoutes(getItemRoutes(), () => CoreScreen.isTablet),
    }),
    provideModuleRoutes(
        MAIN_MENU_TAB_ROUTES,
        conditionalRoutes(getItemRoutes(`${PAGE_NAME}/:courseId/:cmId/`), () => CoreScreen.isMobile),
    ),
    // A course can be nothing but a forum.
    provideModuleRoutes(COURSE_CONTENTS_ROUTES, {
        children: conditionalRoutes(getItemRoutes(PATH_IN_COURSE, PATH_IN_COURSE), () => CoreScreen.isTablet),
    }),
    provideModuleRoutes(COURSE_INDEX_ROUTES, {
        siblings: conditionalRoutes(
            getItemRoutes(`${CONTENTS_PAGE_NAME}/${PATH_IN_COURSE}`, PATH_IN_COURSE),
            () => CoreScreen.isMobile,
        ),
    }),
    onAppStart(() => {
        // The handler and the download support are registered together, as one entry for this
        // activity type.
        registerActivityType({
            handler: AddonModForumModuleHandler.instance,
            downloads: AddonModForumPrefetchHandler.instance,
            instanceIdParam: 'f',
        });
        CoreContentLinksDelegate.registerHandler(AddonModForumDiscussionLinkHandler.instance);
        CoreContentLinksDelegate.registerHandler(AddonModForumPostLinkHandler.instance);
        CoreTagAreaDelegate.registerHandler(AddonModForumTagAreaHandler.instance);
        CorePushNotificationsDelegate.registerClickHandler(AddonModForumPushClickHandler.instance);
        // Both tables that hold unsent writing share one sync service, which is imported when the
        // callback runs.
        registerOutboxes(
            [{ table: DISCUSSIONS_TABLE }, { table: REPLIES_TABLE }],
            async () => (await import('./services/forum-sync')).AddonModForumSync,
        );
        // Maps a rated item set, here a discussion id, to the cache key of that discussion's
        // posts.
        registerRatedResponse(FORUM_RATINGS.COMPONENT, async ({ itemsetid }) => {
            const { AddonModForum } = await import('./services/forum');

            return AddonModForum.getDiscussionPostsCacheKey(itemsetid);
        });
    }),
]);
