/*
 * Connects the reports with the rest of the app: their routes go below the main menu's tabs, and
 * the handlers for the user's page and for links are registered when the app starts.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { CoreContentLinksDelegate } from '@core/features/contentlinks/services/contentlinks-delegate';
import { CoreUserDelegate } from '@core/features/user/services/user-delegate';
import { onAppStart } from '@core/utils/feature';
import { MAIN_MENU_TAB_ROUTES, provideModuleRoutes } from '@core/utils/routes';
import { REPORTS_PAGE_NAME } from './constants';
import { CoreReportBuilderLinkHandler } from './services/handlers/report-link';
import { CoreReportBuilderUserHandler } from './services/handlers/user';

export const CoreReportBuilderModule = makeEnvironmentProviders([
    provideModuleRoutes(MAIN_MENU_TAB_ROUTES, [
        {
            path: REPORTS_PAGE_NAME,
            // Imported on the first visit, so that the pages add nothing to the start.
            loadChildren: async () => (await import('./reportbuilder.routes')).CoreReportBuilderLazyModule,
        },
    ]),
    onAppStart(() => {
        // Done in the start callback, because `instance` needs Angular's injector to exist.
        CoreUserDelegate.registerHandler(CoreReportBuilderUserHandler.instance);
        CoreContentLinksDelegate.registerHandler(CoreReportBuilderLinkHandler.instance);
    }),
]);
