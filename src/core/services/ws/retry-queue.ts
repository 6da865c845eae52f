import { CorePromisedValue } from '@core/utils/promised-value';
import type { CoreLogger } from '@core/singletons/logger';
import type { WSCallSettings } from './types';

/** Time between two calls that leave the queue. */
const CALL_INTERVAL = 200;

export interface RetryQueueCall {
    method: string;
    siteUrl: string;
    data: object;
    preSets: WSCallSettings;
    deferred: CorePromisedValue<unknown>;
}

/**
 * Calls held back while a site asks for patience. They leave in order, one at a time,
 * and new calls join the end as long as the queue holds any.
 */
export class RetryQueue {
    protected retryCalls: RetryQueueCall[] = [];
    /** Seconds of the wait in progress; 0 when there is none. */
    protected retryTimeout = 0;

    constructor(
        protected logger: CoreLogger,
        protected send: (call: RetryQueueCall) => Promise<unknown>,
    ) {}

    isLocked(): boolean {
        return this.retryCalls.length > 0;
    }

    addToRetryQueue<T>(method: string, siteUrl: string, data: object, preSets: WSCallSettings): Promise<T> {
        const deferred = new CorePromisedValue<unknown>();
        this.retryCalls.push({ method, siteUrl, data, preSets, deferred });

        return deferred as Promise<T>;
    }

    /** Lets nothing leave for some seconds. A wait in progress goes on as it is. */
    pause(seconds: number): void {
        if (this.retryTimeout) {
            return;
        }

        this.retryTimeout = seconds;
        setTimeout(() => {
            this.retryTimeout = 0;
            void this.processRetryQueue();
        }, seconds * 1000);
    }

    async processRetryQueue(): Promise<void> {
        while (!this.retryTimeout) {
            const call = this.retryCalls.shift();

            if (!call) {
                break;
            }

            await new Promise(resolve => setTimeout(resolve, CALL_INTERVAL));
            this.send(call).then(
                result => call.deferred.resolve(result),
                error => call.deferred.reject(error),
            );
        }

        this.logger.warn(
            `Retry queue has stopped with ${this.retryCalls.length} calls and ${this.retryTimeout} timeout secs.`,
        );
    }
}
