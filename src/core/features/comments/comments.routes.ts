import type { Routes } from '@angular/router';

/** The comments on one thing, below "comments" in every tab of the main menu. */
export const CoreCommentsLazyModule: Routes = [
    {
        path: ':contextLevel/:instanceId/:componentName/:itemId',
        loadComponent: async () => (await import('./pages/viewer/viewer')).CoreCommentsViewerPage,
    },
];
