/*
 * Plugs course completion into the app: a route among the main menu's tabs, and two handlers,
 * registered on app start, for the options of a course and for user profiles.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { CoreCourseOptionsDelegate } from '@core/features/course/services/course-options-delegate';
import { CoreUserDelegate } from '@core/features/user/services/user-delegate';
import { onAppStart } from '@core/utils/feature';
import { MAIN_MENU_TAB_ROUTES, provideModuleRoutes } from '@core/utils/routes';
import { COMPLETION_PAGE_NAME } from './constants';
import { AddonCourseCompletionCourseOptionHandler } from './services/handlers/course-option';
import { AddonCourseCompletionUserHandler } from './services/handlers/user';

export const AddonCourseCompletionModule = makeEnvironmentProviders([
    provideModuleRoutes(MAIN_MENU_TAB_ROUTES, [
        {
            path: COMPLETION_PAGE_NAME,
            // The dynamic import keeps the report's routes from being loaded until somebody opens
            // this path.
            loadChildren: async () => (await import('./coursecompletion.routes')).AddonCourseCompletionLazyModule,
        },
    ]),
    onAppStart(() => {
        CoreCourseOptionsDelegate.registerHandler(AddonCourseCompletionCourseOptionHandler.instance);
        CoreUserDelegate.registerHandler(AddonCourseCompletionUserHandler.instance);
    }),
]);
