import { makeEnvironmentProviders } from '@angular/core';
import { provideActivityPage, registerActivityType } from '@core/features/course/activity-type';
import { onAppStart } from '@core/utils/feature';
import { AddonModPageModuleHandler, AddonModPageModuleHandlerService } from './services/handlers/module';
import { AddonModPagePrefetchHandler } from './services/handlers/prefetch';
import { AddonModPage } from './services/page';

export const AddonModPageModule = makeEnvironmentProviders([
    provideActivityPage(
        AddonModPageModuleHandlerService.PAGE_NAME,
        async () => (await import('./components/index/index')).AddonModPageIndexComponent,
    ),
    onAppStart(() =>
        registerActivityType({
            handler: AddonModPageModuleHandler.instance,
            downloads: AddonModPagePrefetchHandler.instance,
            instanceIdParam: 'p',
            isEnabledOnSite: siteId => AddonModPage.isPluginEnabled(siteId),
            hasContentFiles: true,
        }),
    ),
]);
