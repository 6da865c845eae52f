import type { Route, Routes } from '@angular/router';
import { renewedPageRoute } from '@core/components/renewed-page/renewed-page';
import { CoreScreen } from '@core/services/screen';
import { conditionalRoutes } from '@core/utils/routes';
import { ADDON_COMPETENCY_SUMMARY_PAGE, COMPETENCIES_PAGE_NAME } from './constants';

const getPlanRoute = (path: string): Route => ({
    path,
    loadComponent: async () => (await import('./pages/plan/plan')).AddonCompetencyPlanPage,
});

const getSummaryRoute = (path: string): Route => ({
    path: `${path}/${ADDON_COMPETENCY_SUMMARY_PAGE}`,
    ...renewedPageRoute(
        ['contextLevel', 'contextInstanceId'],
        async () =>
            (await import('./pages/competency-summary/competency-summary')).AddonCompetencyCompetencySummaryPage,
    ),
});

/** One competency and its summary, by its id. */
const getCompetencyRoutes = (path: string): Routes => [
    {
        path,
        loadComponent: async () => (await import('./pages/competency/competency')).AddonCompetencyCompetencyPage,
    },
    getSummaryRoute(path),
];

/** The competencies of a plan or a course, one of them beside the list where there is room. */
const getCompetenciesRoutes = (path: string): Routes => [
    {
        path,
        ...renewedPageRoute(
            ['userId'],
            async () => (await import('./pages/competencies/competencies')).AddonCompetencyCompetenciesPage,
        ),
        children: conditionalRoutes(getCompetencyRoutes(':competencyId'), () => CoreScreen.isTablet),
    },
    ...conditionalRoutes(getCompetencyRoutes(`${path}/:competencyId`), () => CoreScreen.isMobile),
];

const getCourseCompetenciesRoute = (hasHeader: boolean): Route => ({
    path: '',
    data: { hasHeader },
    ...renewedPageRoute(
        ['userId'],
        async () =>
            (await import('./pages/course-competencies/course-competencies')).AddonCompetencyCourseCompetenciesPage,
    ),
});

/** Somebody's learning plans, and what is in them. */
export const AddonCompetencyLearningPlansLazyModule: Routes = [
    {
        path: '',
        loadComponent: async () => (await import('./pages/plan-list/plan-list')).AddonCompetencyPlanListPage,
        children: conditionalRoutes([getPlanRoute(':planId')], () => CoreScreen.isTablet),
    },
    ...conditionalRoutes([getPlanRoute(':planId')], () => CoreScreen.isMobile),
    ...getCompetenciesRoutes(`:planId/${COMPETENCIES_PAGE_NAME}`),
    getSummaryRoute(':competencyId'),
];

/** The competencies of a course as its tab. */
export const AddonCompetencyCourseContentsLazyModule: Routes = [getCourseCompetenciesRoute(false)];

/** The competencies of a course as pages of their own. */
export const AddonCompetencyCourseDetailsLazyModule: Routes = [
    getCourseCompetenciesRoute(true),
    ...getCompetenciesRoutes(COMPETENCIES_PAGE_NAME),
];
