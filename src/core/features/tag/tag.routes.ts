/*
 * Builds the routes below the tag feature's own path. On a mobile screen the list of kinds and the
 * things of one kind are separate pages; on a tablet the second is a child of the first. The
 * search page is loaded on demand and is where the bare path redirects.
 */
import type { Injector } from '@angular/core';
import type { Route, Routes } from '@angular/router';
import { CoreScreen } from '@core/services/screen';
import { buildTabMainRoutes, conditionalRoutes } from '@core/utils/routes';
import { CoreTagIndexAreaPage } from './pages/index-area/index-area';
import { CoreTagIndexPage } from './pages/index/index';
import { CoreTagMainMenuHandlerService } from './services/handlers/mainmenu';

const AREA: Route = { path: 'index-area', component: CoreTagIndexAreaPage };

/** The things with a tag, beside their kinds or on a page of their own, and the search for tags. */
export function buildRoutes(injector: Injector): Routes {
    // The mobile variant spells out `index/index-area`, the same path that nesting produces on a
    // tablet, so one link fits both layouts.
    return [
        ...conditionalRoutes(
            [
                { path: 'index', component: CoreTagIndexPage },
                { ...AREA, path: 'index/index-area' },
            ],
            () => CoreScreen.isMobile,
        ),
        ...conditionalRoutes(
            [{ path: 'index', component: CoreTagIndexPage, children: [AREA] }],
            () => CoreScreen.isTablet,
        ),
        {
            path: 'search',
            loadComponent: async () => (await import('./pages/search/search')).CoreTagSearchPage,
            data: { mainMenuTabRoot: CoreTagMainMenuHandlerService.PAGE_NAME },
        },
        AREA,
        ...buildTabMainRoutes(injector, { redirectTo: 'search', pathMatch: 'full' }),
    ];
}
