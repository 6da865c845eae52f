import { CoreNetwork } from '@core/services/network';
import { NgZone } from '@core/singletons/angular';
import type { SiteClock } from '@core/utils/site-clock';

/** Milliseconds between two looks at the clock, which the site may put right meanwhile. */
const INTERVAL = 1000;

/** When the site has not decided, it is asked again so much later. Milliseconds. */
const ASK_AGAIN = 10_000;

/** What the screen of an attempt has to do with its end. */
export interface TimedAttempt {
    /** Asks the site whether the attempt is over. Rejects when it can't be asked. */
    isOver(): Promise<boolean>;

    /** Tells the learner that the device's clock has jumped, and the site can't say what time it is. */
    tellDoubt(): void;

    /** The end has come. Resolves with false when it has to be tried again. */
    end(): Promise<boolean>;
}

/**
 * Watches the end of an attempt, which the site's clock decides. An attempt can't be taken back once it is handed in: so a
 * clock that has jumped ends nothing before the site was asked.
 */
export class CoreAttemptTimer {
    /** In seconds, while the time left is to be shown. */
    endTime?: number;

    /** By the site's clock, in milliseconds. 0 for an attempt that never ends. */
    private end = 0;
    private isShown = (): boolean => true;
    private pausedUntil = 0;
    private isEnding = false;
    private isDoubted = false;
    private interval?: ReturnType<typeof setInterval>;
    private readonly check = (): void => this.look();
    private readonly connections = CoreNetwork.onConnectShouldBeStable().subscribe(() => {
        if (this.isDoubted) {
            void this.tryToEnd();
        }
    });

    constructor(
        readonly clock: SiteClock,
        private readonly attempt: TimedAttempt,
    ) {
        // Browsers slow down the timers of hidden pages, and devices sleep.
        document.addEventListener('visibilitychange', this.check);
    }

    get hasTimeLeft(): boolean {
        return !this.end || this.end > this.clock.now();
    }

    /**
     * @param endTime In seconds; 0 for an attempt that never ends.
     * @param isShown Whether the time left is to be shown now. Without that, the attempt isn't ended here either.
     */
    watch(endTime: number, isShown = (): boolean => true): void {
        this.stop();
        this.end = Math.max(endTime, 0) * 1000;
        this.isShown = isShown;
        if (this.end) {
            this.interval = NgZone.runOutsideAngular(() => setInterval(this.check, INTERVAL));
            this.look();
        }
    }

    /** For a screen that isn't seen any more. */
    stop(): void {
        clearInterval(this.interval);
        this.endTime = undefined;
        this.end = this.pausedUntil = 0;
        this.isDoubted = false;
    }

    /** For a screen that is gone. */
    destroy(): void {
        this.stop();
        this.connections.unsubscribe();
        document.removeEventListener('visibilitychange', this.check);
    }

    private look(): void {
        const endTime = this.end && this.isShown() ? this.end / 1000 : undefined;

        if (endTime !== this.endTime) {
            NgZone.run(() => (this.endTime = endTime));
        }
        if (endTime && !this.hasTimeLeft && performance.now() >= this.pausedUntil) {
            void this.tryToEnd();
        }
    }

    private async tryToEnd(): Promise<void> {
        if (this.isEnding) {
            return;
        }

        this.isEnding = true;
        try {
            await NgZone.run(async () => {
                const isOver = this.clock.isSure ? !this.hasTimeLeft : !(await this.isTooEarly());

                if (isOver && (await this.attempt.end())) {
                    this.stop();
                } else {
                    this.pausedUntil = performance.now() + ASK_AGAIN;
                }
            });
        } finally {
            this.isEnding = false;
        }
    }

    private async isTooEarly(): Promise<boolean> {
        try {
            if (await this.attempt.isOver()) {
                return false;
            }
            this.isDoubted = false;
            if (!this.clock.isSure) {
                // It has jumped again meanwhile.
                return true;
            }
        } catch {
            // What the device's clock does without the site proves nothing.
            if (this.clock.ignoreJump() && this.hasTimeLeft) {
                this.isDoubted = true;
                this.attempt.tellDoubt();
            }
        }

        return this.hasTimeLeft;
    }
}
