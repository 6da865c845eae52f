import { CoreConstants } from '@core/constants';
import type { DatabaseMock } from '@core/features/emulator/services/database';
import { NativeDatabase } from '@core/native/database';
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

/**
 * With a clock that stands still: lets all work go on that is due by now, until nothing of it asks the databases any more.
 * They answer in the order of their questions, however long that takes.
 */
export async function finishDueWork(): Promise<void> {
    const worker = await (NativeDatabase.instance as DatabaseMock)['worker'];
    let questions: number | undefined;

    do {
        questions = worker?.['lastId'];
        await CoreApp.getDB().execute('SELECT 1');
        await vi.advanceTimersByTimeAsync(0);
    } while (worker?.['lastId'] !== (questions ?? 0) + 1);
}
