/*
 * Brings badges into the app: it adds their pages to the main menu tabs and, when the app starts,
 * registers the handlers for links and user profiles.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { CoreContentLinksDelegate } from '@core/features/contentlinks/services/contentlinks-delegate';
import { CoreUserDelegate } from '@core/features/user/services/user-delegate';
import { onAppStart } from '@core/utils/feature';
import { MAIN_MENU_TAB_ROUTES, provideModuleRoutes } from '@core/utils/routes';
import { BADGES_OF_PAGE_NAME, BADGES_PAGE_NAME } from './constants';
import { AddonBadgesBadgeLinkHandler } from './services/handlers/badge-link';
import { AddonBadgesUserHandler } from './services/handlers/user';

/**
 * Both paths load the same child routes. Under "badges-of/7/3" the pages find user 7 and course 3
 * in the path.
 */
export const AddonBadgesModule = makeEnvironmentProviders([
    provideModuleRoutes(
        MAIN_MENU_TAB_ROUTES,
        [BADGES_PAGE_NAME, `${BADGES_OF_PAGE_NAME}/:userId/:courseId`].map(path => ({
            path,
            // Imported on demand, so that the pages stay out of the first load.
            loadChildren: async () => (await import('./badges.routes')).AddonBadgesLazyModule,
        })),
    ),
    onAppStart(() => {
        CoreContentLinksDelegate.registerHandler(AddonBadgesBadgeLinkHandler.instance);
        CoreUserDelegate.registerHandler(AddonBadgesUserHandler.instance);
    }),
]);
