/*
 * Adds the table of waiting ratings to the site schemas and, when the app starts, registers it as
 * an outbox. The sync service is imported inside a callback, so that registering doesn't load it.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { registerOutboxes } from '@core/services/outbox-job';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { onAppStart } from '@core/utils/feature';
import { RATINGS_SITE_SCHEMA, RATINGS_TABLE } from './services/database/rating';

export const CoreRatingModule = makeEnvironmentProviders([
    { provide: CORE_SITE_SCHEMAS, useValue: [RATINGS_SITE_SCHEMA], multi: true },
    onAppStart(() =>
        registerOutboxes(
            [{ table: RATINGS_TABLE }],
            async () => (await import('./services/rating-sync')).CoreRatingSync,
        ),
    ),
]);
