/*
 * Starts loading the sites' styles as the app starts, without holding it up: the callback returns
 * no promise to wait for, and a failure ends in the log instead of as an unhandled rejection.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { CoreLogger } from '@core/singletons/logger';
import { onAppStart } from '@core/utils/feature';
import { CoreStyles, CoreStylesService } from './services/styles';

export const CORE_STYLE_SERVICES = [CoreStylesService];

export const CoreStylesModule = makeEnvironmentProviders([
    onAppStart(() => {
        // The first screen doesn't wait for it.
        CoreStyles.initialize().catch(error =>
            CoreLogger.getInstance('CoreStylesModule').error("The sites' styles can't be loaded", error),
        );
    }),
]);
