/*
 * Maps the empty path to the list and an id to that report, importing each page when visited.
 */
import type { Routes } from '@angular/router';

export const CoreReportBuilderLazyModule: Routes = [
    { path: '', loadComponent: async () => (await import('./pages/list/list')).CoreReportBuilderListPage },
    { path: ':id', loadComponent: async () => (await import('./pages/report/report')).CoreReportBuilderReportPage },
];
