/*
 * Connects the competency screens and handlers to the rest of the app. Routes are provided in two
 * places: the tabs of the main menu get the learning plans, and the course index gets a tab and a
 * details page beside it. Their code is imported only when a route is opened. The handlers are
 * registered with their delegates in a callback given to onAppStart.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { CoreContentLinksDelegate } from '@core/features/contentlinks/services/contentlinks-delegate';
import { CoreCourseOptionsDelegate } from '@core/features/course/services/course-options-delegate';
import { CorePushNotificationsDelegate } from '@core/features/pushnotifications/services/push-delegate';
import { CoreUserDelegate } from '@core/features/user/services/user-delegate';
import { onAppStart } from '@core/utils/feature';
import { COURSE_INDEX_ROUTES, MAIN_MENU_TAB_ROUTES, provideModuleRoutes } from '@core/utils/routes';
import {
    COURSE_DETAILS_PAGE_NAME,
    COURSE_TAB_PAGE_NAME,
    LEARNING_PLANS_OF_PAGE_NAME,
    LEARNING_PLANS_PAGE_NAME,
} from './constants';
import { AddonCompetencyCompetencyLinkHandler } from './services/handlers/competency-link';
import { AddonCompetencyCourseOptionHandler } from './services/handlers/course-option';
import { AddonCompetencyPlanLinkHandler } from './services/handlers/plan-link';
import { AddonCompetencyPlansLinkHandler } from './services/handlers/plans-link';
import { AddonCompetencyPushClickHandler } from './services/handlers/push-click';
import { AddonCompetencyUserHandler } from './services/handlers/user';
import { AddonCompetencyUserCompetencyLinkHandler } from './services/handlers/user-competency-link';

/**
 * A set of environment providers rather than an Angular module class, so it belongs among the
 * providers of an environment injector, not in a component.
 */
export const AddonCompetencyModule = makeEnvironmentProviders([
    provideModuleRoutes(
        MAIN_MENU_TAB_ROUTES,
        [LEARNING_PLANS_PAGE_NAME, `${LEARNING_PLANS_OF_PAGE_NAME}/:userId`].map(path => ({
            path,
            // Both paths load the same routes. They differ in the address: the second has a userId
            // segment, which pages can read as a route parameter, and the first has none.
            loadChildren: async () => (await import('./competency.routes')).AddonCompetencyLearningPlansLazyModule,
        })),
    ),
    provideModuleRoutes(COURSE_INDEX_ROUTES, {
        children: [
            {
                path: COURSE_TAB_PAGE_NAME,
                // The three imports name the same file, which is evaluated once; later ones get
                // the module already loaded and pick another export from it.
                loadChildren: async () => (await import('./competency.routes')).AddonCompetencyCourseContentsLazyModule,
            },
        ],
        siblings: [
            {
                path: COURSE_DETAILS_PAGE_NAME,
                // A sibling of the tab instead of a child, so its path doesn't go through the
                // tab's.
                loadChildren: async () => (await import('./competency.routes')).AddonCompetencyCourseDetailsLazyModule,
            },
        ],
    }),
    onAppStart(() => {
        // Each instance is read inside the callback, not while this file is being evaluated.
        CoreContentLinksDelegate.registerHandler(AddonCompetencyCompetencyLinkHandler.instance);
        CoreContentLinksDelegate.registerHandler(AddonCompetencyPlanLinkHandler.instance);
        CoreContentLinksDelegate.registerHandler(AddonCompetencyPlansLinkHandler.instance);
        CoreContentLinksDelegate.registerHandler(AddonCompetencyUserCompetencyLinkHandler.instance);
        CoreUserDelegate.registerHandler(AddonCompetencyUserHandler.instance);
        CoreCourseOptionsDelegate.registerHandler(AddonCompetencyCourseOptionHandler.instance);
        // Clicks on notifications have a register method of their own, unlike the handlers above.
        CorePushNotificationsDelegate.registerClickHandler(AddonCompetencyPushClickHandler.instance);
    }),
]);
