import type { CoreSyncBaseProvider } from '@core/classes/base-sync';
import { CoreCanceledError } from '@core/classes/errors/cancelederror';
import { CoreOutboxJob } from '@core/services/outbox-job';
import { CoreSync } from '@core/services/sync';

/**
 * Lasts while the learner works on an attempt. It keeps the outbox from sending the activity's rows in the background,
 * and discards responses that arrive after it was closed.
 */
export class CoreAttemptSession {
    isClosed = false;
    private release?: () => void;

    constructor(readonly siteId: string) {}

    /**
     * Blocks the activity's sync until the session is closed. Resolves when any running sync has finished.
     *
     * @param component The component name under which the sync service blocks its items.
     */
    async begin(
        component: string,
        id: number,
        sync: Pick<CoreSyncBaseProvider<unknown>, 'waitForSync'>,
    ): Promise<void> {
        if (!this.isClosed) {
            // `begin` is called again when the learner retries a failed load. Block only once.
            this.release ??= CoreSync.hold(component, id, this.siteId);
        }
        await this.whileOpen(sync.waitForSync(id, this.siteId));
    }

    /** Resolves like the promise, but rejects with a `CoreCanceledError` if the session was closed meanwhile. */
    async whileOpen<T>(promise: Promise<T>): Promise<T> {
        const value = await promise;
        if (this.isClosed) {
            throw new CoreCanceledError();
        }

        return value;
    }

    /** Unblocks the sync and starts it urgently: after an exam ends, the site accepts answers only for a short time. */
    close(): void {
        this.isClosed = true;
        if (this.release) {
            this.release();
            CoreOutboxJob.sendAtOnce();
        }
    }
}
