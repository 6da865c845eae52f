import { CoreApp } from '@core/services/app';
import { CoreConfig } from '@core/services/config';

/** Opens the app's own tables and settings, as the start of the app does. */
export async function openAppDatabase(): Promise<void> {
    await Promise.all([CoreApp.initializeDatabase(), CoreConfig.initializeDatabase(), CoreConfig.initialize()]);
}
