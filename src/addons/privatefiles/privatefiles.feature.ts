import { inject, Injector, makeEnvironmentProviders } from '@angular/core';
import { CoreUserDelegate } from '@core/features/user/services/user-delegate';
import { onAppStart } from '@core/utils/feature';
import { MAIN_MENU_TAB_ROUTES, provideModuleRoutes } from '@core/utils/routes';
import { PRIVATE_FILES_PAGE_NAME } from './constants';
import { AddonPrivateFilesUserHandler } from './services/handlers/user';

export const AddonPrivateFilesModule = makeEnvironmentProviders([
    provideModuleRoutes(MAIN_MENU_TAB_ROUTES, [
        {
            path: PRIVATE_FILES_PAGE_NAME,
            loadChildren: async () => {
                const injector = inject(Injector);

                return (await import('./privatefiles.routes')).buildRoutes(injector);
            },
        },
    ]),
    onAppStart(() => CoreUserDelegate.registerHandler(AddonPrivateFilesUserHandler.instance)),
]);
