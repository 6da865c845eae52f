/*
 * Builds the route tree below a course's id from the course's own pages and from what other
 * features have registered. Registered routes come in two groups, for the index and for the
 * contents tab, each split into children and siblings. Children are shown inside the page they
 * belong to, siblings beside it. The caller passes the injector, as the function runs after an
 * await, where inject() is no longer possible.
 */
import type { Injector } from '@angular/core';
import type { Routes } from '@angular/router';
import { COURSE_CONTENTS_ROUTES, COURSE_INDEX_ROUTES, resolveModuleRoutes } from '@core/utils/routes';
import { CONTENTS_PAGE_NAME, INDEX_ROUTE_DATA } from './constants';

/** All that lives below "course/" and the course's id. Features add tabs as children of the course's index. */
export function getCourseRoutes(injector: Injector): Routes {
    // Read when the course routes are loaded, so features must have provided their routes by then.
    const index = resolveModuleRoutes(injector, COURSE_INDEX_ROUTES);
    const contents = resolveModuleRoutes(injector, COURSE_CONTENTS_ROUTES);

    // The router takes the first match in this order. The empty path consumes nothing, so
    // "summary" is first tried among the tabs and reaches its own route further down only because
    // no child matches it. A tab with the same path as a later page would hide that page.
    return [
        {
            path: '',
            loadComponent: async () => (await import('./pages/index/index')).CoreCourseIndexPage,
            data: INDEX_ROUTE_DATA,
            children: [
                {
                    path: CONTENTS_PAGE_NAME,
                    // The siblings of the contents follow as tabs next to it, still inside the
                    // index page.
                    loadComponent: async () => (await import('./pages/contents/contents')).CoreCourseContentsPage,
                    children: contents.children,
                },
                ...contents.siblings,
                ...index.children,
            ],
        },
        ...index.siblings,
        {
            path: 'list-mod-type',
            loadComponent: async () => (await import('./pages/list-mod-type/list-mod-type')).CoreCourseListModTypePage,
        },
        {
            path: ':cmId/module-preview',
            loadComponent: async () =>
                (await import('./pages/module-preview/module-preview')).CoreCourseModulePreviewPage,
        },
        {
            path: 'summary',
            loadComponent: async () => (await import('./pages/course-summary/course-summary')).CoreCourseSummaryPage,
        },
    ];
}
