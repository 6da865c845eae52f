/*
 * Hooks push notifications into the app: the site's database schema, the unread counter for sites,
 * and a start-up step that registers the cron handler and then initialises the service. The
 * service itself is imported dynamically, both for the counter and at start, so that loading this
 * module doesn't pull it in.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { CoreConstants } from '@core/constants';
import { CoreSiteCounters } from '@core/features/login/services/login-helper/types';
import { CoreCronDelegate } from '@core/services/cron';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { onAppStart } from '@core/utils/feature';
import { ignoreErrors } from '@core/utils/promises';
import { SITE_SCHEMA } from './services/database/pushnotifications';
import { CorePushNotificationsUnregisterCronHandler } from './services/handlers/unregister-cron';

const counters: CoreSiteCounters = {
    async getSiteCounter(siteId) {
        const { CorePushNotifications } = await import('./services/pushnotifications');

        return CorePushNotifications.getSiteCounter(siteId);
    },
};

export const CorePushNotificationsModule = makeEnvironmentProviders([
    { provide: CORE_SITE_SCHEMAS, useValue: [SITE_SCHEMA], multi: true },
    { provide: CoreSiteCounters, useValue: counters },
    onAppStart(() => {
        // Registered synchronously, so the cron handler is in place even if the start below fails.
        CoreCronDelegate.register(CorePushNotificationsUnregisterCronHandler.instance);

        // Nothing on the way to the first page waits for it.
        void ignoreErrors(start());
    }),
]);

async function start(): Promise<void> {
    const { CorePushNotifications } = await import('./services/pushnotifications');

    // Done before initialising, so the instance can be inspected from the console even when that
    // fails.
    if (CoreConstants.enableDevTools()) {
        Object.assign(window, { pushNotifications: CorePushNotifications.instance });
    }

    await CorePushNotifications.initialize();
}
