import { NgZone } from '@core/singletons/angular';
import { isWebServiceError } from '@core/utils/site-refusals';

/** Milliseconds without a response after which the site is pinged. */
const PING_DELAY = 1_000;

/** Milliseconds that the site has to answer a ping. */
const PING_TIMEOUT = 1_500;

/** Milliseconds for which a site counts as silent after a failed ping, unless it responds to something. */
const SILENT_DURATION = 60_000;

/** A call that fails within this many milliseconds didn't hang: the network either works or is plainly absent. */
const QUICK_FAILURE = 4_000;

/** Milliseconds to wait for the site before a cached response is used: normally, and while the site is silent. */
const WAIT = 3_000;
const WAIT_WHILE_SILENT = 500;

/** The same wait when the cached response was invalidated and the site is reachable but slow. */
const WAIT_WHEN_INVALIDATED = 20_000;

/**
 * Detects that a site has stopped responding, long before its calls time out. One slow function proves nothing, so the
 * site counts as silent only when it doesn't answer a ping either.
 */
export class SiteSilence {
    private lastResponseAt = -Infinity;
    private silentAt = -Infinity;
    private runningPing?: Promise<boolean>;

    /** @param ping Settles when anything comes back from the site. */
    constructor(private readonly ping: () => Promise<unknown>) {}

    async watch<T>(call: Promise<T>): Promise<T> {
        const start = Date.now();
        void this.pingWhilePending(call);

        try {
            const answer = await call;
            this.noteResponse();

            return answer;
        } catch (error) {
            if (isWebServiceError(error) || Date.now() - start < QUICK_FAILURE) {
                this.noteResponse();
            }

            throw error;
        }
    }

    /** Whether the site has recently failed to answer a ping. */
    isSilent(): boolean {
        return Date.now() - this.silentAt < SILENT_DURATION;
    }

    /** Whether the site answers a ping within the given time. */
    async isReachable(milliseconds = PING_TIMEOUT): Promise<boolean> {
        this.runningPing ??= this.runPing().finally(() => (this.runningPing = undefined));

        return Promise.race([this.runningPing, this.pause(milliseconds).then(() => false)]);
    }

    /**
     * Waits for a call for as long as is reasonable when a cached response exists.
     *
     * @param isInvalidated Whether the cached response is known to be outdated.
     * @returns Whether to stop waiting and use the cached response.
     */
    async shouldUseCache(call: Promise<unknown>, isInvalidated: boolean): Promise<boolean> {
        const start = Date.now();
        const hasEnded = await this.endsWithin(call, this.isSilent() ? WAIT_WHILE_SILENT : WAIT);

        if (hasEnded || !isInvalidated) {
            return !hasEnded;
        }

        while (!this.isSilent() && Date.now() - start < WAIT_WHEN_INVALIDATED) {
            if (await this.endsWithin(call, WAIT_WHILE_SILENT)) {
                return false;
            }
        }

        return true;
    }

    /** Waits without causing change detection. */
    pause(milliseconds: number): Promise<void> {
        return NgZone.runOutsideAngular(() => new Promise(resolve => setTimeout(resolve, milliseconds)));
    }

    private async pingWhilePending(call: Promise<unknown>): Promise<void> {
        for (let pause = PING_DELAY; !(await this.endsWithin(call, pause)); pause *= 2) {
            await this.isReachable();
        }
    }

    private async runPing(): Promise<boolean> {
        const start = Date.now();
        const isAnswered = await this.endsWithin(this.ping(), PING_TIMEOUT);

        if (isAnswered || this.lastResponseAt >= start) {
            this.noteResponse();

            return true;
        }

        this.silentAt = Date.now();

        return false;
    }

    private noteResponse(): void {
        this.lastResponseAt = Date.now();
        this.silentAt = -Infinity;
    }

    private endsWithin(call: Promise<unknown>, milliseconds: number): Promise<boolean> {
        const end = call.then(
            () => true,
            () => true,
        );

        return Promise.race([end, this.pause(milliseconds).then(() => false)]);
    }
}
