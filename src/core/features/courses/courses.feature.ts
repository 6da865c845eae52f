/*
 * Connects the courses feature to the app: its routes, its handlers for menus, links and push
 * notifications, and its reactions to events and reminders. The routes are provided at once, but
 * their pages are imported only when a route is loaded. The handlers and listeners are registered
 * when the app starts. Several services are likewise imported only inside the callbacks that need
 * them, which keeps them out of the first load.
 */
import { inject, Injector, makeEnvironmentProviders } from '@angular/core';
import { CoreContentLinksDelegate } from '@core/features/contentlinks/services/contentlinks-delegate';
import { CoreMainMenuHomeDelegate } from '@core/features/mainmenu/services/home-delegate';
import { CoreMainMenuDelegate } from '@core/features/mainmenu/services/mainmenu-delegate';
import { CorePushNotificationsDelegate } from '@core/features/pushnotifications/services/push-delegate';
import { CoreLocalNotifications } from '@core/services/local-notifications';
import { ApplicationInit } from '@core/singletons/angular';
import { CoreEvents } from '@core/singletons/events';
import { onAppStart } from '@core/utils/feature';
import { ignoreErrors } from '@core/utils/promises';
import {
    buildTabMainRoutes,
    MAIN_MENU_HOME_ROUTES,
    MAIN_MENU_ROUTES,
    MAIN_MENU_TAB_ROUTES,
    provideModuleRoutes,
} from '@core/utils/routes';
import { CoreCoursesCourseLinkHandler } from './services/handlers/course-link';
import { CoreCoursesIndexLinkHandler } from './services/handlers/courses-index-link';
import { CoreDashboardHomeHandler, CoreDashboardHomeHandlerService } from './services/handlers/dashboard-home';
import { CoreCoursesDashboardLinkHandler } from './services/handlers/dashboard-link';
import { CoreCoursesEnrolPushClickHandler } from './services/handlers/enrol-push-click';
import {
    CoreCoursesMyCoursesHomeHandler,
    CoreCoursesMyCoursesHomeHandlerService,
} from './services/handlers/my-courses-home';
import { CoreCoursesMyCoursesLinkHandler } from './services/handlers/my-courses-link';
import { CoreCoursesRequestPushClickHandler } from './services/handlers/request-push-click';
import { CoreCoursesSearchLinkHandler } from './services/handlers/search-link';

export const CoreCoursesModule = makeEnvironmentProviders([
    provideModuleRoutes(MAIN_MENU_HOME_ROUTES, {
        children: [
            {
                path: CoreDashboardHomeHandlerService.PAGE_NAME,
                // The file of routes is fetched when the path is first opened, not when the
                // providers are set up.
                loadChildren: async () => (await import('./courses.routes')).CoreCoursesDashboardLazyModule,
            },
        ],
    }),
    provideModuleRoutes(MAIN_MENU_ROUTES, {
        children: [
            {
                path: CoreCoursesMyCoursesHomeHandlerService.PAGE_NAME,
                loadChildren: async () => {
                    // inject() works only in the synchronous part of the callback, so it has to
                    // come before the first await.
                    const injector = inject(Injector);
                    const { CoreCoursesHelper } = await import('./services/courses-helper');
                    // The page behind this tab is decided when the route loads, and only the first
                    // route of the answer is used.
                    const [mainRoute] = await CoreCoursesHelper.getMyRouteModule();

                    // The route is copied and given the tab's name as its root. Since data comes
                    // after the spread, it replaces any data that the route had instead of being
                    // merged with it.
                    return buildTabMainRoutes(injector, {
                        ...mainRoute,
                        data: { mainMenuTabRoot: CoreCoursesMyCoursesHomeHandlerService.PAGE_NAME },
                    });
                },
            },
        ],
    }),
    provideModuleRoutes(MAIN_MENU_TAB_ROUTES, [
        { path: 'courses', loadChildren: async () => (await import('./courses.routes')).CoreCoursesLazyModule },
    ]),
    onAppStart(() => {
        // Delegates get the shared instances, so each handler is registered once for the whole run
        // of the app, whichever site is current.
        CoreMainMenuHomeDelegate.registerHandler(CoreDashboardHomeHandler.instance);
        CoreMainMenuDelegate.registerHandler(CoreCoursesMyCoursesHomeHandler.instance);
        CoreContentLinksDelegate.registerHandler(CoreCoursesCourseLinkHandler.instance);
        CoreContentLinksDelegate.registerHandler(CoreCoursesIndexLinkHandler.instance);
        CoreContentLinksDelegate.registerHandler(CoreCoursesSearchLinkHandler.instance);
        CoreContentLinksDelegate.registerHandler(CoreCoursesDashboardLinkHandler.instance);
        CoreContentLinksDelegate.registerHandler(CoreCoursesMyCoursesLinkHandler.instance);
        CorePushNotificationsDelegate.registerClickHandler(CoreCoursesEnrolPushClickHandler.instance);
        CorePushNotificationsDelegate.registerClickHandler(CoreCoursesRequestPushClickHandler.instance);

        // No site is given to the listener, so it answers for any site that is added; the id comes
        // from the event itself.
        CoreEvents.on(CoreEvents.SITE_ADDED, async ({ siteId }) => {
            const { readFirstPages } = await import('./services/first-pages');
            await readFirstPages(siteId);
        });

        CoreEvents.on('courses_my_courses_updated', async change => {
            const { CoreCourses } = await import('./services/courses');
            // The change is stored for the site that it names, which need not be the current one.
            // A failure to store it is swallowed, as nobody waits for the result.
            await ignoreErrors(CoreCourses.storeChange(change, change.siteId));
        });

        // Reminders of courses.
        CoreLocalNotifications.registerClick<{ instanceId: number; siteId: string }>(
            'course',
            async ({ instanceId, siteId }) => {
                // A tap on a reminder may be what starts the app, so the course is opened only
                // after the initialisation is over.
                await ApplicationInit.donePromise;
                const { CoreCourseHelper } = await import('@core/features/course/services/course-helper');
                // The reminder's instanceId serves as the course id, and its siteId tells which
                // site the course belongs to.
                await CoreCourseHelper.getAndOpenCourse(instanceId, undefined, siteId);
            },
        );
    }),
]);
