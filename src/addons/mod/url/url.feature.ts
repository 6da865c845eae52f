/*
 * Adds link activities to the app: a page whose component is imported on demand, and a
 * registration that runs at app start. The handler's instance is read inside that callback, so it
 * isn't needed while the providers are being put together.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { provideActivityPage, registerActivityType } from '@core/features/course/activity-type';
import { onAppStart } from '@core/utils/feature';
import { URL_COMPONENT } from './component';
import { AddonModUrlModuleHandler, AddonModUrlModuleHandlerService } from './services/handlers/module';

export const AddonModUrlModule = makeEnvironmentProviders([
    provideActivityPage(
        AddonModUrlModuleHandlerService.PAGE_NAME,
        async () => (await import('./components/index/index')).AddonModUrlIndexComponent,
    ),
    onAppStart(() =>
        registerActivityType({
            handler: AddonModUrlModuleHandler.instance,
            component: URL_COMPONENT,
            instanceIdParam: 'u',
            isReadByType: true,
        }),
    ),
]);
