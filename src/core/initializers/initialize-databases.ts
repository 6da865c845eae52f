/*
 * Starts the database setup of five services side by side, so none of them may rely on another's
 * tables, and rejects as soon as one of them fails.
 */
import { CoreApp } from '@core/services/app';
import { CoreConfig } from '@core/services/config';
import { CoreCronDelegate } from '@core/services/cron';
import { CoreLocalNotifications } from '@core/services/local-notifications';
import { CoreSites } from '@core/services/sites';

/** Creates and opens the tables that belong to no account. */
export default async function initializeDatabases(): Promise<void> {
    await Promise.all([
        CoreApp.initializeDatabase(),
        CoreConfig.initializeDatabase(),
        CoreCronDelegate.initializeDatabase(),
        CoreLocalNotifications.initializeDatabase(),
        CoreSites.initializeDatabase(),
    ]);
}
