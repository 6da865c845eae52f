/*
 * Adds the H5P tables to the schemas of a site's database, and registers the handler for H5P files
 * once the app starts; the handler's instance is asked for only then.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { CorePluginFileDelegate } from '@core/services/plugin-file-delegate';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { onAppStart } from '@core/utils/feature';
import { SITE_SCHEMA } from './services/database/h5p';
import { CoreH5PPluginFileHandler } from './services/handlers/plugin-file';

export const CoreH5PModule = makeEnvironmentProviders([
    { provide: CORE_SITE_SCHEMAS, useValue: [SITE_SCHEMA], multi: true },
    onAppStart(() => void CorePluginFileDelegate.registerHandler(CoreH5PPluginFileHandler.instance)),
]);
