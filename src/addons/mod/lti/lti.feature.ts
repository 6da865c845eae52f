/*
 * Puts the activity type into the app: a page under the handler's page name whose component is
 * loaded on demand, and, at app start, a registration joining the handler to the component name
 * its data is kept under.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { provideActivityPage, registerActivityType } from '@core/features/course/activity-type';
import { onAppStart } from '@core/utils/feature';
import { LTI_COMPONENT } from './component';
import { AddonModLtiModuleHandler, AddonModLtiModuleHandlerService } from './services/handlers/module';

export const AddonModLtiModule = makeEnvironmentProviders([
    provideActivityPage(
        AddonModLtiModuleHandlerService.PAGE_NAME,
        async () => (await import('./components/index/index')).AddonModLtiIndexComponent,
    ),
    onAppStart(() =>
        registerActivityType({
            handler: AddonModLtiModuleHandler.instance,
            component: LTI_COMPONENT,
            instanceIdParam: 'l',
        }),
    ),
]);
