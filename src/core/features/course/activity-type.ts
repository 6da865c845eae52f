import type { Provider } from '@angular/core';
import { CanLeaveGuard } from '@core/guards/can-leave';
import { MAIN_MENU_TAB_ROUTES, provideModuleRoutes } from '@core/utils/routes';
import type { LoadActivityScreen } from './pages/activity/activity';

/**
 * Gives an activity type its page, with title, summary, refresher and the way to the neighbouring activities.
 *
 * @param pageName That of the type's handler, such as "mod_page".
 * @param loadScreen Loads what is inside: a component made from `CoreCourseModuleMainResourceComponent`.
 */
export function provideActivityPage(pageName: string, loadScreen: LoadActivityScreen): Provider {
    return provideModuleRoutes(MAIN_MENU_TAB_ROUTES, [
        {
            path: `${pageName}/:courseId/:cmId`,
            canDeactivate: [CanLeaveGuard],
            loadComponent: async () => (await import('./pages/activity/activity')).CoreCourseActivityPage,
            data: { loadScreen },
        },
    ]);
}
