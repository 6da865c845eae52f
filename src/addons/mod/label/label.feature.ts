/*
 * Registers labels as an activity type when the app starts. The handlers' instances are asked for
 * inside the callback, and so not while this file is being evaluated.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { registerActivityType } from '@core/features/course/activity-type';
import { onAppStart } from '@core/utils/feature';
import { AddonModLabelModuleHandler } from './services/module-handler';
import { AddonModLabelPrefetchHandler } from './services/prefetch-handler';

export const AddonModLabelModule = makeEnvironmentProviders([
    onAppStart(() =>
        registerActivityType({
            handler: AddonModLabelModuleHandler.instance,
            downloads: AddonModLabelPrefetchHandler.instance,
            instanceIdParam: 'l',
        }),
    ),
]);
