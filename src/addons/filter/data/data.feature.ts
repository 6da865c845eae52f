/*
 * Registers the data filter's shared instance with the filter delegate once the app starts,
 * ignoring the call's result.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { CoreFilterDelegate } from '@core/features/filter/services/filter-delegate';
import { onAppStart } from '@core/utils/feature';
import { AddonFilterDataHandler } from './services/handlers/data';

export const AddonFilterDataModule = makeEnvironmentProviders([
    onAppStart(() => void CoreFilterDelegate.registerHandler(AddonFilterDataHandler.instance)),
]);
