/*
 * Registers content packages as an activity type with two screens: the index, and below it at
 * 'view' the pages themselves. Both components are imported on demand, so their code isn't needed
 * at registration.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { provideActivityPage, provideActivityType } from '@core/features/course/activity-type';
import { READING_FEATURES } from '@core/features/course/classes/module-base-handler';
import { AddonModImscpPrefetchHandler } from './services/handlers/prefetch';
import { AddonModImscp } from './services/imscp';

export const AddonModImscpModule = makeEnvironmentProviders([
    provideActivityType({
        name: 'AddonModImscp',
        modName: 'imscp',
        supportedFeatures: READING_FEATURES,
        loadScreen: async () => (await import('./components/index/index')).AddonModImscpIndexComponent,
        // Wrapped in a function, so the handler's instance isn't asked for while this file is
        // being evaluated.
        downloads: () => AddonModImscpPrefetchHandler.instance,
        instanceIdParam: 'i',
        isEnabledOnSite: siteId => AddonModImscp.isPluginEnabled(siteId),
        hasContentFiles: true,
    }),
    provideActivityPage('mod_imscp', async () => (await import('./components/view/view')).AddonModImscpViewComponent, {
        subPath: 'view',
        ownsNavigation: true,
    }),
]);
