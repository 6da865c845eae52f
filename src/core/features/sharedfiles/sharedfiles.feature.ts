/*
 * Makes the pages for shared files reachable from the tabs of the main menu and from the site's
 * preferences, and registers the settings entry and the upload source when the app starts. Both
 * are registered on each platform; their own isEnabled limits them to iOS.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { CoreFileUploaderDelegate } from '@core/features/fileuploader/services/fileuploader-delegate';
import { CoreSettingsDelegate } from '@core/features/settings/services/settings-delegate';
import { onAppStart } from '@core/utils/feature';
import { MAIN_MENU_TAB_ROUTES, provideModuleRoutes, SITE_PREFERENCES_ROUTES } from '@core/utils/routes';
import { SHAREDFILES_PAGE_NAME } from './constants';
import { CoreSharedFilesSettingsHandler } from './services/handlers/settings';
import { CoreSharedFilesUploadHandler } from './services/handlers/upload';

const route = {
    path: SHAREDFILES_PAGE_NAME,
    // The pages are loaded when the route is first visited.
    loadChildren: async () => (await import('./sharedfiles.routes')).CoreSharedFilesLazyModule,
};

export const CoreSharedFilesModule = makeEnvironmentProviders([
    provideModuleRoutes(MAIN_MENU_TAB_ROUTES, [route]),
    provideModuleRoutes(SITE_PREFERENCES_ROUTES, [route]),
    onAppStart(() => {
        CoreSettingsDelegate.registerHandler(CoreSharedFilesSettingsHandler.instance);
        CoreFileUploaderDelegate.registerHandler(CoreSharedFilesUploadHandler.instance);
    }),
]);
