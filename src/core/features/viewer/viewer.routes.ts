import type { Routes } from '@angular/router';
import { renewedPageRoute } from '@core/components/renewed-page/renewed-page';
import { CoreViewerIframePage } from './pages/iframe/iframe';

/** Below "viewer" in every tab of the main menu. */
export const CoreViewerLazyModule: Routes = [
    { path: 'iframe', ...renewedPageRoute(['url'], () => CoreViewerIframePage) },
];
