import { CoreConstants } from '@core/constants';
import { CoreApp } from '@core/services/app';
import { CoreConfig } from '@core/services/config';
import { CoreCronDelegate } from '@core/services/cron';
import { CoreSites } from '@core/services/sites';

/** Opens the tables of the app's services, as its start does. People may sign in to any site. */
export async function openDatabases(): Promise<void> {
    CoreConstants.CONFIG.sites = [];

    await Promise.all([
        CoreApp.initializeDatabase(),
        CoreConfig.initialize(),
        CoreConfig.initializeDatabase(),
        CoreCronDelegate.initializeDatabase(),
        CoreSites.initializeDatabase(),
    ]);
}
