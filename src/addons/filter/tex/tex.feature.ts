/*
 * Registers the singleton handler of the tex filter with the filter delegate when the app starts,
 * and does nothing else.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { CoreFilterDelegate } from '@core/features/filter/services/filter-delegate';
import { onAppStart } from '@core/utils/feature';
import { AddonFilterTexHandler } from './services/handlers/tex';

export const AddonFilterTexModule = makeEnvironmentProviders([
    onAppStart(() => void CoreFilterDelegate.registerHandler(AddonFilterTexHandler.instance)),
]);
