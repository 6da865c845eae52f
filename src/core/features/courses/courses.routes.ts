import type { Routes } from '@angular/router';

/** What the app knows of courses that the user may not be in, below "courses/". */
export const CoreCoursesLazyModule: Routes = [
    { path: '', redirectTo: 'list', pathMatch: 'full' },
    { path: 'list', loadComponent: async () => (await import('./pages/list/list')).CoreCoursesListPage },
    {
        path: 'categories',
        loadComponent: async () => (await import('./pages/categories/categories')).CoreCoursesCategoriesPage,
    },
    {
        path: 'categories/:id',
        loadComponent: async () => (await import('./pages/categories/categories')).CoreCoursesCategoriesPage,
    },
];

/** The dashboard, a tab of the home page. */
export const CoreCoursesDashboardLazyModule: Routes = [
    { path: '', loadComponent: async () => (await import('./pages/dashboard/dashboard')).CoreCoursesDashboardPage },
];

/** The user's own courses, a tab of the main menu. */
export const CoreCoursesMyLazyModule: Routes = [
    { path: '', loadComponent: async () => (await import('./pages/my/my')).CoreCoursesMyPage },
];
