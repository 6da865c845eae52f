import { inject, Injector } from '@angular/core';
import type { RedirectFunction, Routes } from '@angular/router';
import { CoreNavigator } from '@core/services/navigator';
import { Router } from '@core/singletons/angular';
import {
    buildTabMainRoutes,
    conditionalRoutes,
    MAIN_MENU_HOME_ROUTES,
    MAIN_MENU_ROUTES,
    resolveModuleRoutes,
} from '@core/utils/routes';
import { CoreMainMenuHomePage } from './pages/home/home';
import { CoreMainMenuPage } from './pages/menu/menu';
import { CoreMainMenuHomeHandlerService } from './services/handlers/home';
import { CoreMainMenuHomeDelegate } from './services/home-delegate';
import { CoreMainMenuProvider } from './services/mainmenu';

/** All that lives inside the main menu. Every tab has its own pages, below the tab's name. */
export function getRoutes(injector: Injector): Routes {
    const { children, siblings } = resolveModuleRoutes(injector, MAIN_MENU_ROUTES);

    return [
        {
            path: '',
            component: CoreMainMenuPage,
            children: [
                ...startWith(() => CoreNavigator.getLandingTabPage()),
                { path: CoreMainMenuHomeHandlerService.PAGE_NAME, loadChildren: getHomeRoutes },
                { path: CoreMainMenuProvider.MORE_PAGE_NAME, loadChildren: getMoreRoutes },
                ...children,
            ],
        },
        ...siblings,
    ];
}

function getHomeRoutes(): Routes {
    const injector = inject(Injector);
    const { children, siblings } = resolveModuleRoutes(injector, MAIN_MENU_HOME_ROUTES);

    return [
        ...buildTabMainRoutes(injector, {
            component: CoreMainMenuHomePage,
            data: { mainMenuTabRoot: CoreMainMenuHomeHandlerService.PAGE_NAME },
            children: [...startWith(() => CoreMainMenuHomeDelegate.getFirstPage()), ...children],
        }),
        ...siblings,
    ];
}

function getMoreRoutes(): Routes {
    return buildTabMainRoutes(inject(Injector), {
        loadComponent: () => import('./pages/more/more').then(({ CoreMainMenuMorePage }) => CoreMainMenuMorePage),
        data: { mainMenuTabRoot: CoreMainMenuProvider.MORE_PAGE_NAME },
    });
}

/**
 * Leads the app's start straight to the page that would open by itself later: each page on the way costs time. Whoever wants
 * to see something else goes there from the first tab.
 */
function startWith(getPage: () => string | Promise<string>): Routes {
    const redirectTo: RedirectFunction = ({ queryParams }) => (Object.keys(queryParams).length ? '' : getPage());

    return conditionalRoutes([{ path: '', pathMatch: 'full', redirectTo }], () => !Router.navigated);
}
