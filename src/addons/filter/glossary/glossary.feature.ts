/*
 * Enters the glossary filter in the filter delegate at app start, using the one instance held by
 * its singleton.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { CoreFilterDelegate } from '@core/features/filter/services/filter-delegate';
import { onAppStart } from '@core/utils/feature';
import { AddonFilterGlossaryHandler } from './services/handlers/glossary';

export const AddonFilterGlossaryModule = makeEnvironmentProviders([
    onAppStart(() => void CoreFilterDelegate.registerHandler(AddonFilterGlossaryHandler.instance)),
]);
