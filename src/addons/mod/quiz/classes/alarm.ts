import type { SiteClock } from '@core/utils/site-clock';

/** Milliseconds. The site may put the clock right meanwhile. */
const LONGEST_WAIT = 10_000;

/**
 * Calls back when the site's clock has reached a time. Browsers slow down the timers of hidden pages, and devices sleep: so
 * the clock is also looked at when the page is seen again.
 */
export class Alarm {
    private time?: number;
    private timer?: ReturnType<typeof setTimeout>;
    private readonly check = (): void => this.ringOrWait();

    constructor(
        private readonly clock: SiteClock,
        private readonly ring: () => void,
    ) {
        document.addEventListener('visibilitychange', this.check);
    }

    /** @param time In milliseconds. Without one it stays silent. */
    set(time?: number): void {
        this.time = time;
        this.ringOrWait();
    }

    off(): void {
        this.set();
        document.removeEventListener('visibilitychange', this.check);
    }

    private ringOrWait(): void {
        clearTimeout(this.timer);
        if (this.time === undefined) {
            return;
        }

        const left = this.time - this.clock.now();
        if (left > 0) {
            this.timer = setTimeout(this.check, Math.min(left, LONGEST_WAIT));
        } else {
            this.time = undefined;
            this.ring();
        }
    }
}
