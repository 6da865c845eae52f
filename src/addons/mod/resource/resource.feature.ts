/*
 * Makes the resource activity known to the app: its page is provided at once, while its handlers
 * are registered when the app starts, and the component's code is loaded only when it is needed.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { provideActivityPage, registerActivityType } from '@core/features/course/activity-type';
import { onAppStart } from '@core/utils/feature';
import { AddonModResourceModuleHandler, AddonModResourceModuleHandlerService } from './services/handlers/module';
import { AddonModResourcePrefetchHandler } from './services/handlers/prefetch';
import { AddonModResource } from './services/resource';

export const AddonModResourceModule = makeEnvironmentProviders([
    provideActivityPage(
        AddonModResourceModuleHandlerService.PAGE_NAME,
        async () => (await import('./components/index/index')).AddonModResourceIndexComponent,
    ),
    onAppStart(() =>
        registerActivityType({
            handler: AddonModResourceModuleHandler.instance,
            downloads: AddonModResourcePrefetchHandler.instance,
            instanceIdParam: 'r',
            // Asks about the given site, which needn't be the one the user is on.
            isEnabledOnSite: siteId => AddonModResource.isPluginEnabled(siteId),
            hasContentFiles: true,
        }),
    ),
]);
