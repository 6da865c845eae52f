import { makeEnvironmentProviders } from '@angular/core';
import { provideActivityPage, registerActivityType } from '@core/features/course/activity-type';
import { onAppStart } from '@core/utils/feature';
import { AddonModFolderModuleHandler, AddonModFolderModuleHandlerService } from './services/handlers/module';
import { AddonModFolderPrefetchHandler } from './services/handlers/prefetch';

const loadScreen = async () => (await import('./components/index/index')).AddonModFolderIndexComponent;

export const AddonModFolderModule = makeEnvironmentProviders([
    provideActivityPage(AddonModFolderModuleHandlerService.PAGE_NAME, loadScreen),
    provideActivityPage(AddonModFolderModuleHandlerService.PAGE_NAME, loadScreen, { subPath: ':folder' }),
    onAppStart(() =>
        registerActivityType({
            handler: AddonModFolderModuleHandler.instance,
            downloads: AddonModFolderPrefetchHandler.instance,
            instanceIdParam: 'f',
            hasContentFiles: true,
        }),
    ),
]);
