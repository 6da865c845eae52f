import { makeEnvironmentProviders } from '@angular/core';
import { provideActivityPage, registerActivityType } from '@core/features/course/activity-type';
import { onAppStart } from '@core/utils/feature';
import { AddonModUrlModuleHandler, AddonModUrlModuleHandlerService } from './services/handlers/module';

export const AddonModUrlModule = makeEnvironmentProviders([
    provideActivityPage(
        AddonModUrlModuleHandlerService.PAGE_NAME,
        async () => (await import('./components/index/index')).AddonModUrlIndexComponent,
    ),
    onAppStart(() =>
        registerActivityType({
            handler: AddonModUrlModuleHandler.instance,
            instanceIdParam: 'u',
            isReadByType: true,
        }),
    ),
]);
