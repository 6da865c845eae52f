import { CoreNetwork } from '@core/services/network';
import { NgZone } from '@core/singletons/angular';
import type { SiteClock } from '@core/utils/site-clock';

/** Milliseconds between checks of the clock. A single timeout won't do, because responses can correct the clock. */
const CHECK_INTERVAL = 1000;

/** Milliseconds until the next try, if the attempt wasn't over yet or could not be ended. */
const RETRY_DELAY = 10_000;

/** What the timer needs from the screen of an attempt. */
export interface TimedAttempt {
    /** Asks the site whether the attempt is over. Rejects if the request fails. */
    isOver(): Promise<boolean>;

    /** Warns the learner that the device's clock has jumped, and that the site can't be reached to confirm the time. */
    warnOfClockJump(): void;

    /** Ends the attempt because its time is up. Resolves with false if that has to be retried. */
    end(): Promise<boolean>;
}

/**
 * Ends an attempt when its time is up on the site's clock. Handing in can't be undone, so if the device's clock has
 * jumped, the timer asks the site before it ends the attempt.
 */
export class CoreAttemptTimer {
    /** The end time in seconds. Undefined while the countdown is hidden. */
    endTime?: number;

    /** The end time in milliseconds on the site's clock, or 0 if the attempt has no time limit. */
    private end = 0;
    private isShown = (): boolean => true;
    private pausedUntil = 0;
    private isEnding = false;
    private isClockInDoubt = false;
    private interval?: ReturnType<typeof setInterval>;
    private readonly check = (): void => this.update();
    private readonly connections = CoreNetwork.onConnectShouldBeStable().subscribe(() => {
        if (this.isClockInDoubt) {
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
     * @param endTime In seconds, or 0 if the attempt has no time limit.
     * @param isShown Whether to show the countdown now. While it is hidden, the timer doesn't end the attempt.
     */
    watch(endTime: number, isShown = (): boolean => true): void {
        this.stop();
        this.end = Math.max(endTime, 0) * 1000;
        this.isShown = isShown;
        if (this.end) {
            this.interval = NgZone.runOutsideAngular(() => setInterval(this.check, CHECK_INTERVAL));
            this.update();
        }
    }

    /** Stops the timer. Call it when the screen is hidden. */
    stop(): void {
        clearInterval(this.interval);
        this.endTime = undefined;
        this.end = this.pausedUntil = 0;
        this.isClockInDoubt = false;
    }

    /** Stops the timer and removes its listeners. Call it when the screen is destroyed. */
    destroy(): void {
        this.stop();
        this.connections.unsubscribe();
        document.removeEventListener('visibilitychange', this.check);
    }

    private update(): void {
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
                const isOver = this.clock.isSure ? !this.hasTimeLeft : !(await this.askIfTooEarly());

                if (isOver && (await this.attempt.end())) {
                    this.stop();
                } else {
                    this.pausedUntil = performance.now() + RETRY_DELAY;
                }
            });
        } finally {
            this.isEnding = false;
        }
    }

    private async askIfTooEarly(): Promise<boolean> {
        try {
            if (await this.attempt.isOver()) {
                return false;
            }
            this.isClockInDoubt = false;
            if (!this.clock.isSure) {
                // The device's clock has jumped again during the request.
                return true;
            }
        } catch {
            // The site can't confirm the time. Ignore the jump, and rely on the time that the app has measured itself.
            if (this.clock.ignoreJump() && this.hasTimeLeft) {
                this.isClockInDoubt = true;
                this.attempt.warnOfClockJump();
            }
        }

        return this.hasTimeLeft;
    }
}
