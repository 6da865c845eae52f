/*
 * Plugs the grades into the app: it adds their routes to the main menu and to courses, and
 * registers their handlers once the app starts. The routes decide by screen size whether a
 * participant's grades open beside the list or in its place. The handlers connect the same pages
 * with user profiles, links and the options of a course.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { CoreContentLinksDelegate } from '@core/features/contentlinks/services/contentlinks-delegate';
import { CoreCourseOptionsDelegate } from '@core/features/course/services/course-options-delegate';
import { CoreUserDelegate } from '@core/features/user/services/user-delegate';
import { CoreScreen } from '@core/services/screen';
import { onAppStart } from '@core/utils/feature';
import { conditionalRoutes, COURSE_INDEX_ROUTES, MAIN_MENU_TAB_ROUTES, provideModuleRoutes } from '@core/utils/routes';
import { COURSE_PAGE_NAME, GRADES_PAGE_NAME, PARTICIPANTS_PAGE_NAME } from './constants';
import { getParticipantRoute } from './grades.routes';
import { CoreGradesCourseOptionHandler } from './services/handlers/course-option';
import { CoreGradesCourseParticipantsOptionHandler } from './services/handlers/course-participants-option';
import { CoreGradesOverviewLinkHandler } from './services/handlers/overview-link';
import { CoreGradesReportLinkHandler } from './services/handlers/report-link';
import { CoreGradesUserHandler } from './services/handlers/user';
import { CoreGradesUserLinkHandler } from './services/handlers/user-link';

export const CoreGradesModule = makeEnvironmentProviders([
    provideModuleRoutes(MAIN_MENU_TAB_ROUTES, [
        {
            path: GRADES_PAGE_NAME,
            loadChildren: async () => (await import('./grades.routes')).CoreGradesCoursesLazyModule,
        },
    ]),
    provideModuleRoutes(COURSE_INDEX_ROUTES, {
        children: [
            {
                path: COURSE_PAGE_NAME,
                // The path is the same word as in the main menu, but it lies below a course, so
                // the two do not collide.
                loadChildren: async () => (await import('./grades.routes')).CoreGradesCourseLazyModule,
            },
            {
                path: PARTICIPANTS_PAGE_NAME,
                // On a tablet the grades of a participant are a child of this page and open beside
                // the list. On a phone the sibling route below takes over and replaces the list.
                // Both give the same address, such as `participants-grades/8`, so links need not
                // know the screen.
                loadComponent: async () =>
                    (await import('@core/features/user/pages/participants/participants')).CoreUserParticipantsPage,
                children: conditionalRoutes([getParticipantRoute(':userId')], () => CoreScreen.isTablet),
            },
        ],
        siblings: conditionalRoutes(
            [getParticipantRoute(`${PARTICIPANTS_PAGE_NAME}/:userId`)],
            () => CoreScreen.isMobile,
        ),
    }),
    onAppStart(() => {
        // The instances are taken inside the callback, so none is asked for while the providers
        // are still being put together.
        CoreUserDelegate.registerHandler(CoreGradesUserHandler.instance);
        CoreContentLinksDelegate.registerHandler(CoreGradesReportLinkHandler.instance);
        CoreContentLinksDelegate.registerHandler(CoreGradesUserLinkHandler.instance);
        CoreContentLinksDelegate.registerHandler(CoreGradesOverviewLinkHandler.instance);
        CoreCourseOptionsDelegate.registerHandler(CoreGradesCourseOptionHandler.instance);
        CoreCourseOptionsDelegate.registerHandler(CoreGradesCourseParticipantsOptionHandler.instance);
    }),
]);
