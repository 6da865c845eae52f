/*
 * Declares the page activity to the course feature: its names, its screen, its downloads and
 * whether a site has it. The last three are functions, so nothing is loaded or asked before they
 * are called.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { provideActivityType } from '@core/features/course/activity-type';
import { READING_FEATURES } from '@core/features/course/classes/module-base-handler';
import { AddonModPagePrefetchHandler } from './services/handlers/prefetch';
import { AddonModPage } from './services/page';

export const AddonModPageModule = makeEnvironmentProviders([
    provideActivityType({
        name: 'AddonModPage',
        modName: 'page',
        supportedFeatures: READING_FEATURES,
        // The import inside the function lets the component load with the first screen that needs
        // it.
        loadScreen: async () => (await import('./components/index/index')).AddonModPageIndexComponent,
        downloads: () => AddonModPagePrefetchHandler.instance,
        instanceIdParam: 'p',
        isEnabledOnSite: siteId => AddonModPage.isPluginEnabled(siteId),
        hasContentFiles: true,
    }),
]);
