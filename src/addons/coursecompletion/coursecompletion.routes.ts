/*
 * Serves the completion report at the empty path, loaded on demand.
 */
import type { Routes } from '@angular/router';

export const AddonCourseCompletionLazyModule: Routes = [
    {
        path: '',
        loadComponent: async () => (await import('./pages/report/report')).AddonCourseCompletionReportPage,
    },
];
