import { ignoreErrors } from '@core/utils/promises';

/** Milliseconds without a further change. */
const DELAY = 5000;

/** Reads preferences anew once the user has done with changing them, so that the device knows them the next time. */
export class PreferencesUpdate {
    private timeout?: ReturnType<typeof setTimeout>;
    private isClosed = false;

    /** @param read What is shown meanwhile stays: it is newer. */
    constructor(private readonly read: () => Promise<unknown>) {}

    /** The site has accepted a change. */
    plan(): void {
        if (this.isClosed) {
            this.run();

            return;
        }

        clearTimeout(this.timeout);
        this.timeout = setTimeout(() => this.run(), DELAY);
    }

    /** Doesn't wait any longer, nor after changes that the site has yet to answer. For screens that close. */
    finish(): void {
        this.isClosed = true;

        if (this.timeout) {
            this.run();
        }
    }

    private run(): void {
        clearTimeout(this.timeout);
        this.timeout = undefined;
        void ignoreErrors(this.read());
    }
}
