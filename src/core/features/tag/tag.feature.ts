/*
 * Puts the tag pages into the app's routing and, once the app starts, registers the handlers for
 * the main menu and for search links. Both places share one route object, whose child routes are
 * imported when the router first needs them.
 */
import { inject, Injector, makeEnvironmentProviders } from '@angular/core';
import type { Routes } from '@angular/router';
import { CoreContentLinksDelegate } from '@core/features/contentlinks/services/contentlinks-delegate';
import { CoreMainMenuDelegate } from '@core/features/mainmenu/services/mainmenu-delegate';
import { onAppStart } from '@core/utils/feature';
import { MAIN_MENU_ROUTES, MAIN_MENU_TAB_ROUTES, provideModuleRoutes } from '@core/utils/routes';
import { CoreTagMainMenuHandler, CoreTagMainMenuHandlerService } from './services/handlers/mainmenu';
import { CoreTagSearchLinkHandler } from './services/handlers/search-link';

const route = {
    path: CoreTagMainMenuHandlerService.PAGE_NAME,
    loadChildren: async (): Promise<Routes> => {
        // Has to stay before the `await`: `inject` works only while the injection context is
        // active, and that is gone once the import has been waited for.
        const injector = inject(Injector);

        return (await import('./tag.routes')).buildRoutes(injector);
    },
};

export const CoreTagModule = makeEnvironmentProviders([
    // A tab of its own where the bar has room for it, and pages in every other tab.
    provideModuleRoutes(MAIN_MENU_ROUTES, { children: [route] }),
    provideModuleRoutes(MAIN_MENU_TAB_ROUTES, [route]),
    onAppStart(() => {
        CoreMainMenuDelegate.registerHandler(CoreTagMainMenuHandler.instance);
        CoreContentLinksDelegate.registerHandler(CoreTagSearchLinkHandler.instance);
    }),
]);
