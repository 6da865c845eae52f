/*
 * Describes the choice activity to the app: the features it supports, its screen, what a download
 * contains and where answers wait. The screen, the service and the sync are imported when their
 * loaders run, while the offline store is imported at once because its schema and outbox are
 * handed over directly.
 */
import { CoreConstants } from '@core/constants';
import { provideActivityType } from '@core/features/course/activity-type';
import { ACTIVITY_FEATURES } from '@core/features/course/classes/module-base-handler';
import { CHOICE_COMPONENT } from './component';
import { AddonModChoiceOffline } from './services/choice-offline';

export const AddonModChoiceModule = provideActivityType({
    name: 'AddonModChoice',
    modName: 'choice',
    supportedFeatures: {
        ...ACTIVITY_FEATURES,
        [CoreConstants.FEATURE_MOD_PURPOSE]: CoreConstants.MOD_PURPOSE_COMMUNICATION,
    },
    // Resolves to the class itself, so the import costs nothing until somebody opens a choice.
    loadScreen: async () => (await import('./components/index/index')).AddonModChoiceIndexComponent,
    downloads: {
        component: CHOICE_COMPONENT,
        updatesNames: /^configuration$|^.*files$|^answers$/,
        loadService: async () => (await import('./services/choice')).AddonModChoice,
    },
    schemas: [AddonModChoiceOffline.schema],
    outboxes: [AddonModChoiceOffline],
    loadSync: async () => (await import('./services/choice-sync')).AddonModChoiceSync,
});
