import type { Routes } from '@angular/router';
import { renewedPageRoute } from '@core/components/renewed-page/renewed-page';

/** The comments on one thing, below "comments" in every tab of the main menu. */
export const CoreCommentsLazyModule: Routes = [
    {
        path: ':contextLevel/:instanceId/:componentName/:itemId',
        ...renewedPageRoute(['area'], async () => (await import('./pages/viewer/viewer')).CoreCommentsViewerPage),
    },
];
