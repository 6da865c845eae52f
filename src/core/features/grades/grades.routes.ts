import type { Route, Routes } from '@angular/router';
import { CoreScreen } from '@core/services/screen';
import { Router } from '@core/singletons/angular';
import { conditionalRoutes } from '@core/utils/routes';

const getCourseRoute = (path: string, swipeManagerSource?: 'courses' | 'participants'): Route => ({
    path,
    data: { swipeManagerSource },
    loadComponent: async () => (await import('./pages/course/course')).CoreGradesCoursePage,
});

/** The list beside them would be the reader's own: somebody else's grades stand alone. */
const areOfOther = (): boolean => !!Router.currentNavigation()?.extractedUrl.queryParamMap.has('userId');

/** The courses with their totals, and the grades in one of them. */
export const CoreGradesCoursesLazyModule: Routes = [
    {
        path: '',
        loadComponent: async () => (await import('./pages/courses/courses')).CoreGradesCoursesPage,
        children: conditionalRoutes(
            [getCourseRoute(':courseId', 'courses')],
            () => CoreScreen.isTablet && !areOfOther(),
        ),
    },
    ...conditionalRoutes([getCourseRoute(':courseId', 'courses')], () => CoreScreen.isMobile || areOfOther()),
];

/** The user's grades as a tab of their course. */
export const CoreGradesCourseLazyModule: Routes = [getCourseRoute('')];

/** Somebody's grades, beside the list of a course's participants or instead of it. */
export const getParticipantRoute = (path: string): Route => getCourseRoute(path, 'participants');
