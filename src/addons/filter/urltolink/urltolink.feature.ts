/*
 * Puts the handler on the filter delegate's list when the app starts; `instance` is read inside
 * the callback, so not before then.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { CoreFilterDelegate } from '@core/features/filter/services/filter-delegate';
import { onAppStart } from '@core/utils/feature';
import { AddonFilterUrlToLinkHandler } from './services/handlers/urltolink';

export const AddonFilterUrlToLinkModule = makeEnvironmentProviders([
    onAppStart(() => void CoreFilterDelegate.registerHandler(AddonFilterUrlToLinkHandler.instance)),
]);
