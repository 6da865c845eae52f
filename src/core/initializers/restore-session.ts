import { CoreSites } from '@core/services/sites';
import { CoreUpdateManager } from '@core/services/update-manager';

/** Returns to the account that was in use. */
export default async function restoreSession(): Promise<void> {
    await CoreUpdateManager.donePromise;
    await CoreSites.restoreSession();
}
