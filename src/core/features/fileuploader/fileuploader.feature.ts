import { makeEnvironmentProviders } from '@angular/core';
import { onAppStart } from '@core/utils/feature';
import { CoreFileUploaderDelegate } from './services/fileuploader-delegate';
import { UPLOAD_HANDLERS } from './services/handlers/choices';

export const CoreFileUploaderModule = makeEnvironmentProviders([
    onAppStart(() => UPLOAD_HANDLERS.forEach(handler => CoreFileUploaderDelegate.registerHandler(handler))),
]);
