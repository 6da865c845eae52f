/*
 * Makes video meetings known to the app as an activity: a page whose component is imported on
 * demand, and a registration at app start that ties the handler to its component name and to `bn`,
 * the parameter with the instance's id.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { provideActivityPage, registerActivityType } from '@core/features/course/activity-type';
import { onAppStart } from '@core/utils/feature';
import { BBB_COMPONENT } from './component';
import { AddonModBBBModuleHandler, AddonModBBBModuleHandlerService } from './services/handlers/module';

export const AddonModBBBModule = makeEnvironmentProviders([
    provideActivityPage(
        AddonModBBBModuleHandlerService.PAGE_NAME,
        async () => (await import('./components/index/index')).AddonModBBBIndexComponent,
    ),
    onAppStart(() =>
        registerActivityType({
            handler: AddonModBBBModuleHandler.instance,
            component: BBB_COMPONENT,
            instanceIdParam: 'bn',
        }),
    ),
]);
