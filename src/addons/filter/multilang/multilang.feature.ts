/*
 * Registers the handler for texts in span tags with the filter delegate when the app starts; the
 * handler does the rest.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { CoreFilterDelegate } from '@core/features/filter/services/filter-delegate';
import { onAppStart } from '@core/utils/feature';
import { AddonFilterMultilangHandler } from './services/handlers/multilang';

export const AddonFilterMultilangModule = makeEnvironmentProviders([
    onAppStart(() => void CoreFilterDelegate.registerHandler(AddonFilterMultilangHandler.instance)),
]);
