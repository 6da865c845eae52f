import { makeEnvironmentProviders } from '@angular/core';
import { CoreContentLinksDelegate } from '@core/features/contentlinks/services/contentlinks-delegate';
import { provideActivityPage } from '@core/features/course/activity-type';
import { CoreCourseModuleDelegate } from '@core/features/course/services/module-delegate';
import { CoreCourseModulePrefetchDelegate } from '@core/features/course/services/module-prefetch-delegate';
import { CorePluginFileDelegate } from '@core/services/plugin-file-delegate';
import { onAppStart } from '@core/utils/feature';
import { AddonModPageIndexLinkHandler, AddonModPageListLinkHandler } from './services/handlers/links';
import { AddonModPageModuleHandler, AddonModPageModuleHandlerService } from './services/handlers/module';
import { AddonModPagePluginFileHandler } from './services/handlers/plugin-file';
import { AddonModPagePrefetchHandler } from './services/handlers/prefetch';

export const AddonModPageModule = makeEnvironmentProviders([
    provideActivityPage(
        AddonModPageModuleHandlerService.PAGE_NAME,
        async () => (await import('./components/index/index')).AddonModPageIndexComponent,
    ),
    onAppStart(() => {
        CoreCourseModuleDelegate.registerHandler(AddonModPageModuleHandler.instance);
        CoreContentLinksDelegate.registerHandler(AddonModPageIndexLinkHandler.instance);
        CoreContentLinksDelegate.registerHandler(AddonModPageListLinkHandler.instance);
        CoreCourseModulePrefetchDelegate.registerHandler(AddonModPagePrefetchHandler.instance);
        CorePluginFileDelegate.registerHandler(AddonModPagePluginFileHandler.instance);
    }),
]);
