/*
 * Makes the censor filter known to the filter delegate at app start; the instance is first asked
 * for inside the callback.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { CoreFilterDelegate } from '@core/features/filter/services/filter-delegate';
import { onAppStart } from '@core/utils/feature';
import { AddonFilterCensorHandler } from './services/handlers/censor';

export const AddonFilterCensorModule = makeEnvironmentProviders([
    onAppStart(() => void CoreFilterDelegate.registerHandler(AddonFilterCensorHandler.instance)),
]);
