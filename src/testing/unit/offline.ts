/*
 * Has `isOnline` answer false until the given action settles, then restores it, even after a
 * failure.
 */
import { CoreNetwork } from '@core/services/network';

/** What somebody does without a connection. */
export async function offline<T>(act: () => Promise<T>): Promise<T> {
    const connection = vi.spyOn(CoreNetwork.instance, 'isOnline').mockReturnValue(false);

    try {
        // Without `await`, the mock would be gone as soon as `act` returned its promise.
        return await act();
    } finally {
        connection.mockRestore();
    }
}
