/*
 * Hands the algebra filter's single instance to the filter delegate at app start, without passing
 * on what the registration returns.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { CoreFilterDelegate } from '@core/features/filter/services/filter-delegate';
import { onAppStart } from '@core/utils/feature';
import { AddonFilterAlgebraHandler } from './services/handlers/algebra';

export const AddonFilterAlgebraModule = makeEnvironmentProviders([
    onAppStart(() => void CoreFilterDelegate.registerHandler(AddonFilterAlgebraHandler.instance)),
]);
