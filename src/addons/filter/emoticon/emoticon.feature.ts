/*
 * Passes the emoticon filter's singleton to the filter delegate during app start and discards what
 * the call returns.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { CoreFilterDelegate } from '@core/features/filter/services/filter-delegate';
import { onAppStart } from '@core/utils/feature';
import { AddonFilterEmoticonHandler } from './services/handlers/emoticon';

export const AddonFilterEmoticonModule = makeEnvironmentProviders([
    onAppStart(() => void CoreFilterDelegate.registerHandler(AddonFilterEmoticonHandler.instance)),
]);
