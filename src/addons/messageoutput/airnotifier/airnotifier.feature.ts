/*
 * Adds the devices page to the tabs of the main menu as a route, and at app start registers the
 * processor handler and listens for two events. A registered device leads to a fresh read of the
 * user's devices, a login to a possible warning for administrators. Both listeners get the service
 * by a dynamic import, so this file doesn't pull its code in at start.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { CoreEvents } from '@core/singletons/events';
import { untilCalm } from '@core/utils/calm';
import { onAppStart } from '@core/utils/feature';
import { ignoreErrors } from '@core/utils/promises';
import { MAIN_MENU_TAB_ROUTES, provideModuleRoutes } from '@core/utils/routes';
import { AddonMessageOutputDelegate } from '../services/messageoutput-delegate';
import { DEVICES_PAGE_NAME } from './constants';
import { AddonMessageOutputAirnotifierHandler } from './services/handlers/processor';

export const AddonMessageOutputAirnotifierModule = makeEnvironmentProviders([
    provideModuleRoutes(MAIN_MENU_TAB_ROUTES, [
        {
            path: DEVICES_PAGE_NAME,
            loadComponent: async () =>
                (await import('./pages/devices/devices')).AddonMessageOutputAirnotifierDevicesPage,
        },
    ]),
    onAppStart(() => {
        AddonMessageOutputDelegate.registerHandler(AddonMessageOutputAirnotifierHandler.instance);

        // A failed import rejects the same promise as a failed request, so the `ignoreErrors` of
        // both listeners covers it too.
        const load = async () => (await import('./services/airnotifier')).AddonMessageOutputAirnotifier;
        // With the question the site passes what it knows of the user's devices on to its push server.
        CoreEvents.on(CoreEvents.DEVICE_REGISTERED_IN_ORVELA, ({ siteId }) =>
            ignoreErrors(load().then(service => service.getUserDevices(true, siteId))),
        );
        CoreEvents.on(CoreEvents.LOGIN, async ({ siteId }) => {
            await untilCalm();
            await ignoreErrors(load().then(service => service.warnPushDisabledForAdmin(siteId)));
        });
    }),
]);
