/*
 * Starts the services that the app shares, and resolves when the five awaited ones are ready.
 */
import { CoreConfig } from '@core/services/config';
import { CoreLang } from '@core/services/lang';
import { CoreLocalNotifications } from '@core/services/local-notifications';
import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import { CoreUpdateManager } from '@core/services/update-manager';
import { CoreTimeUtils } from '@core/services/utils/time';

export default async function initializeServices(): Promise<void> {
    // These two calls aren't awaited; they come before the others start.
    CoreSites.initialize();
    CoreTimeUtils.initialize();

    // The order in which these finish is open, and one failure rejects the whole.
    await Promise.all([
        CoreConfig.initialize(),
        CoreLang.initialize(),
        CoreLocalNotifications.initialize(),
        CoreNetwork.initialize(),
        CoreUpdateManager.initialize(),
    ]);
}
