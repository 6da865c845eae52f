import { makeEnvironmentProviders } from '@angular/core';
import { provideActivityPage, registerActivityType } from '@core/features/course/activity-type';
import { registerOutboxes } from '@core/services/outbox-job';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { onAppStart } from '@core/utils/feature';
import { ADDON_MOD_SURVEY_OFFLINE_SITE_SCHEMA, SURVEY_TABLE } from './services/database/survey';
import { AddonModSurveyModuleHandler, AddonModSurveyModuleHandlerService } from './services/handlers/module';
import { AddonModSurveyPrefetchHandler } from './services/handlers/prefetch';

export const AddonModSurveyModule = makeEnvironmentProviders([
    { provide: CORE_SITE_SCHEMAS, useValue: [ADDON_MOD_SURVEY_OFFLINE_SITE_SCHEMA], multi: true },
    provideActivityPage(
        AddonModSurveyModuleHandlerService.PAGE_NAME,
        async () => (await import('./components/index/index')).AddonModSurveyIndexComponent,
    ),
    onAppStart(() => {
        registerActivityType({
            handler: AddonModSurveyModuleHandler.instance,
            downloads: AddonModSurveyPrefetchHandler.instance,
        });
        registerOutboxes(
            [{ table: SURVEY_TABLE }],
            async () => (await import('./services/survey-sync')).AddonModSurveySync,
        );
    }),
]);
