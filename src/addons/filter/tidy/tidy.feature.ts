/*
 * Registers the singleton handler of the tidy filter with the filter delegate when the app starts,
 * and does nothing else.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { CoreFilterDelegate } from '@core/features/filter/services/filter-delegate';
import { onAppStart } from '@core/utils/feature';
import { AddonFilterTidyHandler } from './services/handlers/tidy';

export const AddonFilterTidyModule = makeEnvironmentProviders([
    onAppStart(() => void CoreFilterDelegate.registerHandler(AddonFilterTidyHandler.instance)),
]);
