import { CoreFile } from '@core/services/file';
import { CoreNetwork } from '@core/services/network';
import { CoreQueueRunner } from '@core/utils/queue-runner';

/**
 * Has what waits sent while the next file is being put beside it, as happens with a large one. The connection may be there for
 * that alone.
 *
 * @returns Resolves when that is over.
 */
export function syncWhileStoring(sync: () => Promise<unknown>): Promise<unknown> {
    const copyFile = CoreFile.copyFile.bind(CoreFile.instance);
    const takeTurn = vi.spyOn(CoreQueueRunner.prototype, 'run');

    return new Promise((resolve, reject) => {
        vi.spyOn(CoreFile.instance, 'copyFile').mockImplementationOnce(async (...file) => {
            const isOnline = CoreNetwork.isOnline();
            const connection = vi.spyOn(CoreNetwork.instance, 'isOnline').mockReturnValue(true);
            const [table] = takeTurn.mock.lastCall!;
            takeTurn.mockClear();
            const syncing = sync();
            syncing.then(resolve, reject);
            // What has arrived goes from the device when its turn comes: after the file.
            await Promise.race([syncing, vi.waitUntil(() => takeTurn.mock.calls.some(([id]) => id === table))]);
            takeTurn.mockRestore();
            connection.mockReturnValue(isOnline);

            return copyFile(...file);
        });
    });
}
