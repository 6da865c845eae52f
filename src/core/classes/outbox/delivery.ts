import { CorePromisedValue } from '@core/utils/promised-value';

/** Milliseconds for which somebody waits to hear what has become of his work. */
const PATIENCE = 800;

/** Somebody who has just handed over a row, and waits a moment for the site's word on it. */
export class Delivery {
    private readonly result = new CorePromisedValue<boolean>();
    isTried = false;
    private isOnSite = false;
    private refusal: unknown;

    constructor(
        readonly siteId: string,
        readonly syncId: string | number,
        private readonly table: string,
        private readonly row: object,
    ) {
        setTimeout(() => {
            // Who was promised to hear of a refusal hears of it.
            if (!this.refusal) {
                this.result.resolve(this.isOnSite);
            }
        }, PATIENCE);
    }

    get isWaiting(): boolean {
        return !this.result.isSettled();
    }

    /** Whether this row, as the database gives it, is the one. */
    isFor(table: string, stored: object): boolean {
        return (
            table === this.table &&
            Object.entries(this.row).every(
                ([column, value]) => toText(value) === toText((stored as Record<string, unknown>)[column]),
            )
        );
    }

    begin(): void {
        this.isTried = true;
    }

    accept(): void {
        this.isOnSite = true;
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

    async getResult(): Promise<boolean> {
        return this.result;
    }
}

function toText(value: unknown): string {
    return typeof value === 'boolean' ? String(Number(value)) : String(value ?? '');
}
