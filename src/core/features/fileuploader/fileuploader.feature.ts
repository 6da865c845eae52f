/*
 * Adds the uploader's table to the schemas of the sites, and hands its ways of getting a file to
 * the delegate when the app starts.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { onAppStart } from '@core/utils/feature';
import { FILE_UPLOADER_SITE_SCHEMA } from './services/database/drafts';
import { CoreFileUploaderDelegate } from './services/fileuploader-delegate';
import { UPLOAD_HANDLERS } from './services/handlers/choices';

export const CoreFileUploaderModule = makeEnvironmentProviders([
    { provide: CORE_SITE_SCHEMAS, useValue: [FILE_UPLOADER_SITE_SCHEMA], multi: true },
    onAppStart(() => UPLOAD_HANDLERS.forEach(handler => CoreFileUploaderDelegate.registerHandler(handler))),
]);
