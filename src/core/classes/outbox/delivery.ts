import type { CoreSite } from '../site/site';
import { CorePromisedValue } from '@core/utils/promised-value';
import { isSameRow } from './rows';

/** Milliseconds to wait for the outcome before pinging the site, and then for the response to the ping. */
const PING_DELAY = 200;
const PING_TIMEOUT = 500;

/** Milliseconds that the caller keeps waiting for the outcome if the site has answered the ping. */
const RESPONSE_WAIT = 5_000;

/**
 * One call of `deliver` or `sendAgain` for one row. The caller waits a short time to learn whether the site accepts the
 * row. The sync reports the outcome here, and continues in the background if the caller stops waiting.
 */
export class Delivery {
    private readonly result = new CorePromisedValue<boolean>();
    isTried = false;
    /** The result of the outbox's `send`. */
    outcome: object = {};
    private isOnSite = false;
    private refusal: unknown;

    constructor(
        readonly siteId: string,
        readonly syncId: string | number,
        private readonly table: string,
        private readonly row: object,
        /** Whether an open form keeps the work if the site refuses it, so that the row can be deleted. */
        readonly isInForm = false,
    ) {}

    get isWaiting(): boolean {
        return !this.result.isSettled();
    }

    /** Whether the caller learns the outcome from this delivery, so that no event has to announce it. */
    get isAttended(): boolean {
        return this.isWaiting || !!this.refusal;
    }

    /** Whether a row that was read from the database is the row of this delivery. */
    isFor(table: string, stored: object): boolean {
        return table === this.table && isSameRow(this.row, stored);
    }

    begin(): void {
        this.isTried = true;
    }

    accept(outcome: object = {}): void {
        this.isOnSite = true;
        this.outcome = outcome;
    }

    /** @returns Whether the caller is still waiting, and so will receive the error. */
    refuse(error: unknown): boolean {
        if (!this.isWaiting) {
            return false;
        }

        this.refusal = error;

        return true;
    }

    /** Passes the outcome to the caller. */
    end(): void {
        if (this.refusal) {
            this.result.reject(this.refusal);
        } else {
            this.result.resolve(this.isOnSite);
        }
    }

    /**
     * Resolves with whether the site has accepted the row in time, and rejects if the site has refused it. On a dead
     * network it resolves within a second.
     */
    async getResult(site: CoreSite): Promise<boolean> {
        await this.wait(PING_DELAY);
        if (this.isWaiting && !site.isSilent() && (await site.isReachable(PING_TIMEOUT))) {
            await this.wait(RESPONSE_WAIT);
        }

        // Once `refuse` has returned true, only the caller will show the refusal. So wait for `end` to reject.
        if (!this.refusal) {
            this.result.resolve(this.isOnSite);
        }

        return this.result;
    }

    private async wait(milliseconds: number): Promise<void> {
        await Promise.race([
            this.result.catch(() => undefined),
            new Promise(resolve => setTimeout(resolve, milliseconds)),
        ]);
    }
}
