import { makeEnvironmentProviders } from '@angular/core';
import { provideActivityPage, registerActivityType } from '@core/features/course/activity-type';
import { registerOutboxes } from '@core/services/outbox-job';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { onAppStart } from '@core/utils/feature';
import { OFFLINE_SITE_SCHEMA, RESPONSES_TABLE_NAME } from './services/database/choice';
import { AddonModChoiceModuleHandler, AddonModChoiceModuleHandlerService } from './services/handlers/module';
import { AddonModChoicePrefetchHandler } from './services/handlers/prefetch';

export const AddonModChoiceModule = makeEnvironmentProviders([
    { provide: CORE_SITE_SCHEMAS, useValue: [OFFLINE_SITE_SCHEMA], multi: true },
    provideActivityPage(
        AddonModChoiceModuleHandlerService.PAGE_NAME,
        async () => (await import('./components/index/index')).AddonModChoiceIndexComponent,
    ),
    onAppStart(() => {
        registerActivityType({
            handler: AddonModChoiceModuleHandler.instance,
            downloads: AddonModChoicePrefetchHandler.instance,
        });
        registerOutboxes(
            [{ table: RESPONSES_TABLE_NAME }],
            async () => (await import('./services/choice-sync')).AddonModChoiceSync,
        );
    }),
]);
