/*
 * Maps the beginning of the files and each folder to the same page, which tells them apart by the
 * hash parameter.
 */
import type { Injector } from '@angular/core';
import type { Routes } from '@angular/router';
import { buildTabMainRoutes } from '@core/utils/routes';
import { AddonPrivateFilesIndexPage } from './pages/index/index';

/** The beginning of the files, and each of their folders. */
export function buildRoutes(injector: Injector): Routes {
    // "root" has to stand before ":hash", which would match it too.
    return [
        { path: 'root', component: AddonPrivateFilesIndexPage },
        { path: ':hash', component: AddonPrivateFilesIndexPage },
        ...buildTabMainRoutes(injector, { redirectTo: 'root', pathMatch: 'full' }),
    ];
}
