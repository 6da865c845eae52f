import { NgZone } from '@core/singletons/angular';
import { isWebServiceError } from '@core/utils/site-refusals';

/** Milliseconds for which a call that got no answer is remembered. */
const MEMORY = 60_000;

/** What fails sooner has met a network that works, or none at all. */
const QUICK = 4_000;

/** Notices that a site has stopped answering, long before its calls time out. */
export class SiteSilence {
    private calls = 0;

    /** The last answer, or the first call that waits for one. */
    private since = 0;
    private lastTimeout = -Infinity;

    async watch<T>(call: Promise<T>): Promise<T> {
        const start = Date.now();
        if (!this.calls++ && start - this.lastTimeout > MEMORY) {
            this.since = start;
        }

        try {
            const answer = await call;
            this.end();

            return answer;
        } catch (error) {
            if (isWebServiceError(error) || Date.now() - start < QUICK) {
                this.end();
            } else {
                this.lastTimeout = Date.now();
            }

            throw error;
        } finally {
            this.calls--;
        }
    }

    /** Whether calls are waiting, and none has been answered for so long. */
    hasLasted(milliseconds: number): boolean {
        return this.calls > 0 && Date.now() - this.since >= milliseconds;
    }

    /** Whether the site answers none of its calls for so long, as long as this one waits. */
    async lasts(milliseconds: number, call: Promise<unknown>): Promise<boolean> {
        let hasEnded = false;
        const end = call.then(
            () => (hasEnded = true),
            () => (hasEnded = true),
        );

        while (!hasEnded) {
            const rest = this.since + milliseconds - Date.now();
            if (rest <= 0) {
                return true;
            }

            await Promise.race([end, this.pause(rest)]);
        }

        return false;
    }

    /** Nothing on the screen changes with it. */
    pause(milliseconds: number): Promise<void> {
        return NgZone.runOutsideAngular(() => new Promise(resolve => setTimeout(resolve, milliseconds)));
    }

    private end(): void {
        this.since = Date.now();
        this.lastTimeout = -Infinity;
    }
}
