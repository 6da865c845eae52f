/** A device that has slept, or whose clock was changed, is off by more than this. Milliseconds. */
const TOLERANCE = 10_000;

/**
 * How many seconds earlier than the app a site may date what happens at one moment: it cuts its times to whole seconds, and
 * the app may be ahead by nearly two.
 */
export const SITE_TIME_TOLERANCE = 3;

/** How many seconds later than the app a site may date it: the app can be behind by as long as a response takes. */
export const SITE_TIME_LEAD = 3;

const clocks = new Map<string, SiteClock>();
let currentClock: SiteClock | undefined;

/** What time it is on the site that is in use, in milliseconds. */
export function getSiteTime(): number {
    return currentClock?.now() ?? Date.now();
}

/** From now on, `getSiteTime` tells the time of this site, or of the device without one. */
export function followSiteClock(siteUrl?: string): void {
    currentClock = siteUrl ? getSiteClock(siteUrl) : undefined;
}

/** The accounts of a site share its clock. */
export function getSiteClock(siteUrl: string): SiteClock {
    const host = URL.canParse(siteUrl) ? new URL(siteUrl).host : siteUrl;
    const clock = clocks.get(host) ?? new SiteClock(`SiteClock:${host}`);
    clocks.set(host, clock);

    return clock;
}

/**
 * Tells by the device what time it is on a site, which alone decides what is open, late, newer or over. Devices' clocks are
 * wrong, and are put right while somebody works. All times are in milliseconds.
 */
export class SiteClock {
    /** By how much the device's clock is ahead. Without a connection, what was known last still holds. */
    private lead: number;

    /** When the page was opened, by the device's clock as it was when the lead was found. */
    private origin = getOrigin();
    private isHeard = false;

    /** What the site has told last. */
    private lastHeard = 0;

    /** @param key Under which the lead is kept for the next start. */
    constructor(private readonly key: string) {
        // Earlier versions of the app have kept parts of milliseconds.
        this.lead = Math.round(Number(localStorage.getItem(key)));
    }

    /** False until the site has told the time, and when the device has slept since, or its clock was put forward. */
    get isSure(): boolean {
        this.noticeJumpBack();

        return this.isHeard && !this.getJump();
    }

    now(): number {
        this.noticeJumpBack();

        return Date.now() - this.lead;
    }

    /** What time it is on the site at the least: what it has told last, when the device's clock can't be trusted. */
    getEarliest(): number {
        return this.isSure ? this.now() : this.lastHeard || this.now();
    }

    /** What the device's clock shows at a time of the site. */
    toDeviceTime(siteTime: number): number {
        this.noticeJumpBack();

        return siteTime + this.lead;
    }

    /**
     * Takes over what time it was on the site while it did what it was asked for. Sites tell whole seconds, and messages take
     * their time: the lead changes only when it can't be right.
     *
     * @param sentAt When the site was asked, by the device's clock.
     */
    hear(siteTime: number, sentAt: number): void {
        const received = Date.now();
        const sent = Math.min(sentAt, received);

        if (!Number.isFinite(siteTime)) {
            return;
        }

        this.lastHeard = siteTime;
        this.setLead(Math.min(Math.max(this.lead, sent - siteTime - 1000), received - siteTime));
        if (received - sent < TOLERANCE) {
            this.origin = getOrigin();
            this.isHeard = true;
        }
    }

    /**
     * Where the site can't be asked: goes on as if the device had not slept, but its clock had been changed. The page's own
     * clock can't be. Returns whether there was a jump.
     */
    ignoreJump(): boolean {
        const jump = this.getJump();

        if (jump) {
            this.follow(jump);
            this.isHeard = false;
        }

        return !!jump;
    }

    /** Leaves nothing on the device. */
    forget(): void {
        localStorage.removeItem(this.key);
    }

    /** No sleep puts a clock back. */
    private noticeJumpBack(): void {
        const jump = this.getJump();

        if (jump < 0) {
            this.follow(jump);
        }
    }

    private getJump(): number {
        const jump = getOrigin() - this.origin;

        return Math.abs(jump) < TOLERANCE ? 0 : jump;
    }

    private follow(jump: number): void {
        this.origin += jump;
        this.setLead(this.lead + jump);
    }

    private setLead(lead: number): void {
        this.lead = lead;

        if (!lead) {
            return this.forget();
        }

        try {
            localStorage.setItem(this.key, String(lead));
        } catch {
            // The storage is full. The site's answer, which told the time, counts all the same.
        }
    }
}

/** Changes only with the device's clock, and when the device has slept. */
const getOrigin = (): number => Math.round(Date.now() - performance.now());
