/*
 * Adds the H5P display filter to the filter delegate at app start, which makes its text and
 * element steps available.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { CoreFilterDelegate } from '@core/features/filter/services/filter-delegate';
import { onAppStart } from '@core/utils/feature';
import { AddonFilterDisplayH5PHandler } from './services/handlers/displayh5p';

export const AddonFilterDisplayH5PModule = makeEnvironmentProviders([
    onAppStart(() => void CoreFilterDelegate.registerHandler(AddonFilterDisplayH5PHandler.instance)),
]);
