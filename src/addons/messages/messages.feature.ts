import { makeEnvironmentProviders } from '@angular/core';
import { registerOutboxes } from '@core/services/outbox-job';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { onAppStart } from '@core/utils/feature';
import {
    CONVERSATION_MESSAGES_TABLE,
    MESSAGES_OFFLINE_SITE_SCHEMA,
    MESSAGES_TABLE,
} from './services/database/messages';

export const AddonMessagesModule = makeEnvironmentProviders([
    { provide: CORE_SITE_SCHEMAS, useValue: [MESSAGES_OFFLINE_SITE_SCHEMA], multi: true },
    onAppStart(() => {
        registerOutboxes(
            [{ table: MESSAGES_TABLE }, { table: CONVERSATION_MESSAGES_TABLE }],
            async () => (await import('./services/messages-sync')).AddonMessagesSync,
        );
    }),
]);
