import { makeEnvironmentProviders } from '@angular/core';
import { CoreCronDelegate } from '@core/services/cron';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { CoreEvents } from '@core/singletons/events';
import { onAppStart } from '@core/utils/feature';
import { OFFLINE_SITE_SCHEMA, SITE_SCHEMA } from './services/database/user';
import { CoreUserSyncCronHandler } from './services/handlers/sync-cron';
import { CoreUserHelper } from './services/user-helper';

export const CoreUserModule = makeEnvironmentProviders([
    { provide: CORE_SITE_SCHEMAS, useValue: [SITE_SCHEMA, OFFLINE_SITE_SCHEMA], multi: true },
    onAppStart(() => {
        CoreCronDelegate.register(CoreUserSyncCronHandler.instance);
        CoreEvents.on(CoreEvents.USER_NOT_FULLY_SETUP, ({ siteId }) => CoreUserHelper.openCompleteProfile(siteId));
    }),
]);
