/*
 * Plugs the private files into the app: the table for waiting uploads, the route inside the main
 * menu tabs, the entry in the user menu and the outbox. Pages and the upload service are imported
 * when they are first needed, so that starting the app doesn't load them.
 */
import { inject, Injector, makeEnvironmentProviders } from '@angular/core';
import { CoreUserDelegate } from '@core/features/user/services/user-delegate';
import { registerOutboxes } from '@core/services/outbox-job';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { onAppStart } from '@core/utils/feature';
import { MAIN_MENU_TAB_ROUTES, provideModuleRoutes } from '@core/utils/routes';
import { PRIVATE_FILES_PAGE_NAME } from './constants';
import { PRIVATE_FILES_SITE_SCHEMA, UPLOADS_TABLE } from './services/database/uploads';
import { AddonPrivateFilesUserHandler } from './services/handlers/user';

export const AddonPrivateFilesModule = makeEnvironmentProviders([
    { provide: CORE_SITE_SCHEMAS, useValue: [PRIVATE_FILES_SITE_SCHEMA], multi: true },
    provideModuleRoutes(MAIN_MENU_TAB_ROUTES, [
        {
            path: PRIVATE_FILES_PAGE_NAME,
            loadChildren: async () => {
                // Has to stand before the await, since inject works only in the synchronous part
                // of the call.
                const injector = inject(Injector);

                return (await import('./privatefiles.routes')).buildRoutes(injector);
            },
        },
    ]),
    onAppStart(() => {
        CoreUserDelegate.registerHandler(AddonPrivateFilesUserHandler.instance);
        // Rows with a problem are left out, because they wait for the user and not for a
        // connection.
        registerOutboxes(
            [{ table: UPLOADS_TABLE, where: 'problem IS NULL' }],
            async () => (await import('./services/uploads')).AddonPrivateFilesUploads,
        );
    }),
]);
