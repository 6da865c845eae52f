/*
 * Registers the e-mail protection filter with the filter delegate when the app starts; nothing
 * here waits for or uses the call's result.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { CoreFilterDelegate } from '@core/features/filter/services/filter-delegate';
import { onAppStart } from '@core/utils/feature';
import { AddonFilterEmailProtectHandler } from './services/handlers/emailprotect';

export const AddonFilterEmailProtectModule = makeEnvironmentProviders([
    onAppStart(() => void CoreFilterDelegate.registerHandler(AddonFilterEmailProtectHandler.instance)),
]);
