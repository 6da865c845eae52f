import type { Routes } from '@angular/router';
import { CoreSharedFilesChooseSitePage } from './pages/choose-site/choose-site';
import { CoreSharedFilesListPage } from './pages/list/list';

export const CoreSharedFilesLazyModule: Routes = [
    { path: 'choosesite', component: CoreSharedFilesChooseSitePage },
    { path: 'list/:hash', component: CoreSharedFilesListPage },
];
