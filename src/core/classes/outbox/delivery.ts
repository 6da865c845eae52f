import type { CoreSite } from '../site/site';
import { CorePromisedValue } from '@core/utils/promised-value';
import { isSameRow } from './rows';

/** Milliseconds after which it is asked whether the site is there, and how long it may take to show it. */
const DOUBT = 200;
const QUESTION_TIME = 500;

/** How long somebody waits to hear what has become of his work, as long as the site is there. */
const PATIENCE = 5_000;

/** Somebody who has just handed over a row, and waits a moment for the site's word on it. */
export class Delivery {
    private readonly result = new CorePromisedValue<boolean>();
    isTried = false;
    /** What sending the row has resolved with. */
    answer: object = {};
    private isOnSite = false;
    private refusal: unknown;

    constructor(
        readonly siteId: string,
        readonly syncId: string | number,
        private readonly table: string,
        private readonly row: object,
        /** Whether a form takes it back when the site refuses it. */
        readonly isInForm = false,
        /** Whether the user has been asked about newer work on the site already, if there is any. */
        readonly isCompared = true,
    ) {}

    get isWaiting(): boolean {
        return !this.result.isSettled();
    }

    /** Whether he hears himself what has become of the row. */
    get isAttended(): boolean {
        return this.isWaiting || !!this.refusal;
    }

    /** Whether this row, as the database gives it, is the one. */
    isFor(table: string, stored: object): boolean {
        return table === this.table && isSameRow(this.row, stored);
    }

    begin(): void {
        this.isTried = true;
    }

    accept(answer: object = {}): void {
        this.isOnSite = true;
        this.answer = answer;
    }

    /** @returns Whether he still waits, and so hears of it. */
    refuse(error: unknown): boolean {
        if (!this.isWaiting) {
            return false;
        }

        this.refusal = error;

        return true;
    }

    /** All that belongs to the row has been done. */
    end(): void {
        if (this.refusal) {
            this.result.reject(this.refusal);
        } else {
            this.result.resolve(this.isOnSite);
        }
    }

    /** Nobody waits longer than a second for a dead network. */
    async getResult(site: CoreSite): Promise<boolean> {
        await this.wait(DOUBT);
        if (this.isWaiting && !site.isSilent() && (await site.isReachable(QUESTION_TIME))) {
            await this.wait(PATIENCE);
        }

        // Who was promised to hear of a refusal hears of it.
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
