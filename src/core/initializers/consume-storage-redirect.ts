import { CoreApp } from '@core/services/app';
import { CoreUpdateManager } from '@core/services/update-manager';

/** Remembers where the user was going when the app had to start anew. */
export default async function consumeStorageRedirect(): Promise<void> {
    await CoreUpdateManager.donePromise;
    CoreApp.consumeStorageRedirect();
}
