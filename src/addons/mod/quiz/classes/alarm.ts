/** The longest time that browsers wait, in milliseconds. */
const LONGEST = 2 ** 31 - 1;

/**
 * Calls back when the clock has reached a time. Browsers slow down the timers of hidden pages, and devices sleep: so the clock
 * is also looked at when the page is seen again.
 */
export class Alarm {
    private time?: number;

    /** The same moment by the page's own clock, which nobody can put back. */
    private ownTime = 0;
    private timer?: ReturnType<typeof setTimeout>;
    private readonly check = (): void => this.ringOrWait();

    constructor(private readonly ring: () => void) {
        document.addEventListener('visibilitychange', this.check);
    }

    /** @param time Milliseconds since 1970. Without one it stays silent. */
    set(time?: number): void {
        this.time = time;
        this.ownTime = performance.now() + (time ?? 0) - Date.now();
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

        const left = Math.min(this.time - Date.now(), this.ownTime - performance.now());
        if (left > 0) {
            this.timer = setTimeout(this.check, Math.min(left, LONGEST));
        } else {
            this.time = undefined;
            this.ring();
        }
    }
}
