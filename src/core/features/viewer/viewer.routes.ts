import type { Routes } from '@angular/router';
import { CoreViewerIframePage } from './pages/iframe/iframe';

/** Below "viewer" in every tab of the main menu. */
export const CoreViewerLazyModule: Routes = [{ path: 'iframe', component: CoreViewerIframePage }];
