/*
 * Brings the front page into the app. The same routes are added below the home page and below the
 * main menu's tabs, and the handler is registered at app start so that the home page can offer it.
 */
import { makeEnvironmentProviders } from '@angular/core';
import type { Routes } from '@angular/router';
import { CoreMainMenuHomeDelegate } from '@core/features/mainmenu/services/home-delegate';
import { onAppStart } from '@core/utils/feature';
import { MAIN_MENU_HOME_ROUTES, MAIN_MENU_TAB_ROUTES, provideModuleRoutes } from '@core/utils/routes';
import { CoreSiteHomeHomeHandler, CoreSiteHomeHomeHandlerService } from './services/handlers/sitehome-home';

const path = CoreSiteHomeHomeHandlerService.PAGE_NAME;
/**
 * The router calls this when the path is first opened, so the page's code isn't loaded at start.
 */
const loadChildren = async (): Promise<Routes> => (await import('./sitehome.routes')).CoreSiteHomeLazyModule;

export const CoreSiteHomeModule = makeEnvironmentProviders([
    provideModuleRoutes(MAIN_MENU_HOME_ROUTES, { children: [{ path, loadChildren }] }),
    // Links and notifications open it in whatever tab the user is.
    provideModuleRoutes(MAIN_MENU_TAB_ROUTES, [{ path, loadChildren, data: { hasOwnHeader: true } }]),
    onAppStart(() => CoreMainMenuHomeDelegate.registerHandler(CoreSiteHomeHomeHandler.instance)),
]);
