import { makeEnvironmentProviders } from '@angular/core';
import { provideActivityPage, registerActivityType } from '@core/features/course/activity-type';
import { onAppStart } from '@core/utils/feature';
import { AddonModImscpModuleHandler, AddonModImscpModuleHandlerService } from './services/handlers/module';
import { AddonModImscpPrefetchHandler } from './services/handlers/prefetch';
import { AddonModImscp } from './services/imscp';

export const AddonModImscpModule = makeEnvironmentProviders([
    provideActivityPage(
        AddonModImscpModuleHandlerService.PAGE_NAME,
        async () => (await import('./components/index/index')).AddonModImscpIndexComponent,
    ),
    provideActivityPage(
        AddonModImscpModuleHandlerService.PAGE_NAME,
        async () => (await import('./components/view/view')).AddonModImscpViewComponent,
        { subPath: 'view', ownsNavigation: true },
    ),
    onAppStart(() =>
        registerActivityType({
            handler: AddonModImscpModuleHandler.instance,
            downloads: AddonModImscpPrefetchHandler.instance,
            instanceIdParam: 'i',
            isEnabledOnSite: siteId => AddonModImscp.isPluginEnabled(siteId),
            hasContentFiles: true,
        }),
    ),
]);
