/*
 * Registers the survey activity through one object that names its features, its screen, its
 * downloads, its offline store and its sync service.
 */
import { CoreConstants } from '@core/constants';
import { provideActivityType } from '@core/features/course/activity-type';
import { ACTIVITY_FEATURES } from '@core/features/course/classes/module-base-handler';
import { SURVEY_COMPONENT } from './component';
import { AddonModSurveyOffline } from './services/survey-offline';

export const AddonModSurveyModule = provideActivityType({
    name: 'AddonModSurvey',
    modName: 'survey',
    supportedFeatures: {
        ...ACTIVITY_FEATURES,
        [CoreConstants.FEATURE_MOD_PURPOSE]: CoreConstants.MOD_PURPOSE_COMMUNICATION,
    },
    // This screen and the survey and sync services are imported when their functions run. The
    // offline service is imported at the top, because its schema is read while this object is
    // built.
    loadScreen: async () => (await import('./components/index/index')).AddonModSurveyIndexComponent,
    downloads: {
        component: SURVEY_COMPONENT,
        updatesNames: /^configuration$|^.*files$|^answers$/,
        loadService: async () => (await import('./services/survey')).AddonModSurvey,
    },
    schemas: [AddonModSurveyOffline.schema],
    outboxes: [AddonModSurveyOffline],
    loadSync: async () => (await import('./services/survey-sync')).AddonModSurveySync,
});
