/** Messages take some seconds. Milliseconds. */
const TOLERANCE = 10_000;

/**
 * Tells by the device what time it is on the site, which alone counts in an exam. Devices' clocks are wrong, and are put right
 * while somebody writes.
 */
export class SiteClock {
    /** By how much the device's clock is ahead. */
    private lead = 0;

    /** When the page was opened, by the device's clock as it was when the lead was found. */
    private origin = getOrigin();
    private isSet = false;

    /** False until it was set, and when the device's clock was changed or has slept since. */
    get isSure(): boolean {
        return this.isSet && !this.hasJumped;
    }

    private get hasJumped(): boolean {
        return Math.abs(getOrigin() - this.origin) >= TOLERANCE;
    }

    /** @param siteTime What the site has noted for something that it has just done, in seconds. */
    set(siteTime: number): void {
        const lead = Date.now() - siteTime * 1000;

        this.lead = Math.abs(lead) < TOLERANCE ? 0 : lead;
        this.origin = getOrigin();
        this.isSet = true;
    }

    /**
     * Goes on as if the device's clock had not jumped: by the page's own clock, which nobody can change. It stands still while
     * the device sleeps, so it may be later than it says. Returns whether there was a jump.
     */
    ignoreJump(): boolean {
        const { hasJumped } = this;

        if (hasJumped) {
            const origin = getOrigin();
            this.lead += origin - this.origin;
            this.origin = origin;
            this.isSet = false;
        }

        return hasJumped;
    }

    /** In milliseconds. */
    now(): number {
        return Date.now() - this.lead;
    }

    /** What the device's clock shows at a time of the site. Both in seconds. */
    toDeviceTime(siteTime: number): number {
        return siteTime + Math.round(this.lead / 1000);
    }
}

/** Changes only with the device's clock, and when the device has slept. */
const getOrigin = (): number => Date.now() - performance.now();
