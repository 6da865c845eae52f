import type { CoreSyncBaseProvider } from '@core/classes/base-sync';
import { CoreCanceledError } from '@core/classes/errors/cancelederror';
import { CoreOutboxJob } from '@core/services/outbox-job';
import { CoreSync } from '@core/services/sync';

/** While somebody works on an attempt: nothing of its activity is sent beside what they do, and nobody waits for late answers. */
export class CoreAttemptSession {
    isClosed = false;
    private release?: () => void;

    constructor(readonly siteId: string) {}

    /**
     * Holds back what waits of the activity until the session is closed. Resolves when nothing is on its way.
     *
     * @param component Under which the service blocks its items.
     */
    async begin(
        component: string,
        id: number,
        sync: Pick<CoreSyncBaseProvider<unknown>, 'waitForSync'>,
    ): Promise<void> {
        if (!this.isClosed) {
            // It may be another try.
            this.release ??= CoreSync.hold(component, id, this.siteId);
        }
        await this.whileOpen(sync.waitForSync(id, this.siteId));
    }

    /** Passes on what is read for the attempt. Rejects with a `CoreCanceledError` when the session was closed meanwhile. */
    async whileOpen<T>(promise: Promise<T>): Promise<T> {
        const value = await promise;
        if (this.isClosed) {
            throw new CoreCanceledError();
        }

        return value;
    }

    /** What waits goes now: after the end of an exam, the site takes answers only for a moment. */
    close(): void {
        this.isClosed = true;
        if (this.release) {
            this.release();
            CoreOutboxJob.sendAtOnce();
        }
    }
}
