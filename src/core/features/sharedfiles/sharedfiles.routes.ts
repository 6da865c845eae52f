/*
 * Leads to the page that asks for an account and to the list, whose last part is free, such as
 * 'root' from the settings.
 */
import type { Routes } from '@angular/router';
import { renewedPageRoute } from '@core/components/renewed-page/renewed-page';
import { CoreSharedFilesChooseSitePage } from './pages/choose-site/choose-site';
import { CoreSharedFilesListPage } from './pages/list/list';

export const CoreSharedFilesLazyModule: Routes = [
    { path: 'choosesite', component: CoreSharedFilesChooseSitePage },
    { path: 'list/:hash', ...renewedPageRoute(['siteId'], () => CoreSharedFilesListPage) },
];
