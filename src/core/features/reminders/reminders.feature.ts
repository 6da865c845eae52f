/*
 * Adds the reminders schema to those of the sites and, once the app has started and is calm, loads
 * the reminders service on demand and initializes it without holding up the start.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { untilCalm } from '@core/utils/calm';
import { onAppStart } from '@core/utils/feature';
import { REMINDERS_SITE_SCHEMA } from './services/database/reminders';

export const CoreRemindersModule = makeEnvironmentProviders([
    { provide: CORE_SITE_SCHEMAS, useValue: [REMINDERS_SITE_SCHEMA], multi: true },
    onAppStart(() => {
        void untilCalm().then(async () => {
            const { CoreReminders } = await import('./services/reminders');
            CoreReminders.initialize();
        });
    }),
]);
