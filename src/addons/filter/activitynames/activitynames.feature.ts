/*
 * Registers the activity names filter with the filter delegate when the app starts; void drops the
 * call's result, so the start callback returns nothing.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { CoreFilterDelegate } from '@core/features/filter/services/filter-delegate';
import { onAppStart } from '@core/utils/feature';
import { AddonFilterActivityNamesHandler } from './services/handlers/activitynames';

export const AddonFilterActivityNamesModule = makeEnvironmentProviders([
    onAppStart(() => void CoreFilterDelegate.registerHandler(AddonFilterActivityNamesHandler.instance)),
]);
