import { CoreFile } from '@core/services/file';
import { CoreNetwork } from '@core/services/network';

/** Enough for a site that answers at once. */
const LONGEST_SYNC = 300;

/**
 * Has what waits sent while the next file is being put beside it, as happens with a large one. The connection may be there for
 * that alone.
 *
 * @returns Resolves when that is over.
 */
export function syncWhileStoring(sync: () => Promise<unknown>): Promise<unknown> {
    const copyFile = CoreFile.copyFile.bind(CoreFile.instance);

    return new Promise((resolve, reject) => {
        vi.spyOn(CoreFile.instance, 'copyFile').mockImplementationOnce(async (...file) => {
            const isOnline = CoreNetwork.isOnline();
            const connection = vi.spyOn(CoreNetwork.instance, 'isOnline').mockReturnValue(true);
            const syncing = sync();
            syncing.then(resolve, reject);
            await Promise.race([syncing, new Promise(done => setTimeout(done, LONGEST_SYNC))]);
            connection.mockReturnValue(isOnline);

            return copyFile(...file);
        });
    });
}
