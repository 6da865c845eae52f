/*
 * Plugs the blog into the app: its routes and the handlers through which other features reach it.
 * The same lazy route is offered to the main menu and to its tabs, while a course gets a route of
 * its own that opens the entries page directly. When the app starts, five handlers are registered
 * with their delegates. Pages are imported on demand, but the handlers are imported at once
 * because registration needs them.
 */
import { inject, Injector, makeEnvironmentProviders } from '@angular/core';
import type { Routes } from '@angular/router';
import { CoreContentLinksDelegate } from '@core/features/contentlinks/services/contentlinks-delegate';
import { CoreCourseOptionsDelegate } from '@core/features/course/services/course-options-delegate';
import { CoreMainMenuDelegate } from '@core/features/mainmenu/services/mainmenu-delegate';
import { CoreTagAreaDelegate } from '@core/features/tag/services/tag-area-delegate';
import { CoreUserDelegate } from '@core/features/user/services/user-delegate';
import { onAppStart } from '@core/utils/feature';
import { COURSE_INDEX_ROUTES, MAIN_MENU_ROUTES, MAIN_MENU_TAB_ROUTES, provideModuleRoutes } from '@core/utils/routes';
import { AddonBlogCourseOptionHandler, AddonBlogCourseOptionHandlerService } from './services/handlers/course-option';
import { AddonBlogIndexLinkHandler } from './services/handlers/index-link';
import { AddonBlogMainMenuHandler, AddonBlogMainMenuHandlerService } from './services/handlers/mainmenu';
import { AddonBlogTagAreaHandler } from './services/handlers/tag-area';
import { AddonBlogUserHandler } from './services/handlers/user';

const route = {
    path: AddonBlogMainMenuHandlerService.PAGE_NAME,
    loadChildren: async (): Promise<Routes> => {
        // Has to run before the `await` below: `inject` works only inside an injection context,
        // which is gone once the function resumes after an import. `buildRoutes` therefore
        // receives the injector as an argument.
        const injector = inject(Injector);

        return (await import('./blog.routes')).buildRoutes(injector);
    },
};

export const AddonBlogModule = makeEnvironmentProviders([
    provideModuleRoutes(MAIN_MENU_ROUTES, { children: [route] }),
    provideModuleRoutes(MAIN_MENU_TAB_ROUTES, [route]),
    provideModuleRoutes(COURSE_INDEX_ROUTES, {
        children: [
            {
                path: AddonBlogCourseOptionHandlerService.PAGE_NAME,
                // The same page as in the main menu; the `isCourseTab` flag beside it is what
                // makes the page skip its deep link handling.
                loadComponent: async () => (await import('./pages/entries/entries')).AddonBlogEntriesPage,
                data: { isCourseTab: true },
            },
        ],
    }),
    onAppStart(() => {
        CoreContentLinksDelegate.registerHandler(AddonBlogIndexLinkHandler.instance);
        CoreMainMenuDelegate.registerHandler(AddonBlogMainMenuHandler.instance);
        CoreUserDelegate.registerHandler(AddonBlogUserHandler.instance);
        CoreTagAreaDelegate.registerHandler(AddonBlogTagAreaHandler.instance);
        CoreCourseOptionsDelegate.registerHandler(AddonBlogCourseOptionHandler.instance);
    }),
]);
