import type { Routes } from '@angular/router';
import { CoreSiteHomeIndexPage } from './pages/index/index';

/** The site's front page. */
export const CoreSiteHomeLazyModule: Routes = [{ path: '', component: CoreSiteHomeIndexPage }];
