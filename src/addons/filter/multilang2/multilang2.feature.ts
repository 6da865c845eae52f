/*
 * Registers the handler for texts in mlang marks with the filter delegate when the app starts; the
 * handler does the rest.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { CoreFilterDelegate } from '@core/features/filter/services/filter-delegate';
import { onAppStart } from '@core/utils/feature';
import { AddonFilterMultilang2Handler } from './services/handlers/multilang2';

export const AddonFilterMultilang2Module = makeEnvironmentProviders([
    onAppStart(() => void CoreFilterDelegate.registerHandler(AddonFilterMultilang2Handler.instance)),
]);
