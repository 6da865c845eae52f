import { DestroyRef, ElementRef, inject } from '@angular/core';
import { filter, fromEvent, merge } from 'rxjs';
import { CoreNetwork } from '@core/services/network';
import { CorePlatform } from '@core/services/platform';
import { NgZone } from '@core/singletons/angular';

/** While nothing happens, each pause is so much longer than the one before, up to some times the first. */
const GROWTH = 1.1;
const LONGEST = 4;

/**
 * Asks the site for what is newer again and again, one question at a time, as long as the user can see the component that made it
 * and there is a connection. When either comes back it asks at once, and when the user turns to the window.
 */
export class CorePolling {
    /** Whether the last question had no answer. */
    hasFailed = false;

    private readonly view = new IntersectionObserver(entries =>
        NgZone.run(() => this.setInSight(!!entries.at(-1)?.isIntersecting)),
    );
    private isInSight = true;
    private hasBegun = false;
    private isDestroyed = false;
    private pause: number;
    private askedAt = -Infinity;
    private timer?: ReturnType<typeof setTimeout>;
    private running?: Promise<void>;
    private next?: Promise<void>;

    /**
     * @param question Resolves with whether there was something new.
     * @param interval Milliseconds between two questions while something happens.
     */
    constructor(
        private readonly question: () => Promise<boolean>,
        private readonly interval: number,
    ) {
        this.pause = interval;
        // Ionic keeps pages that others cover, without telling those inside a split view.
        this.view.observe(inject<ElementRef<HTMLElement>>(ElementRef).nativeElement);
        // On a computer, the page is often in sight beside the window in which the user works.
        const focus = fromEvent(window, 'focus').pipe(filter(() => performance.now() - this.askedAt > this.interval));
        const changes = merge(CoreNetwork.onChange(), CorePlatform.resume, focus).subscribe(() =>
            NgZone.run(() => this.comeBack()),
        );

        inject(DestroyRef).onDestroy(() => {
            this.isDestroyed = true;
            clearTimeout(this.timer);
            this.view.disconnect();
            changes.unsubscribe();
        });
    }

    /** Whether the user can see the component. */
    get isSeen(): boolean {
        return !this.isDestroyed && this.isInSight && !document.hidden;
    }

    /** From now on it asks by itself, the first time after a pause. */
    begin(): void {
        this.hasBegun = true;
        this.plan();
    }

    /** Asks now, or after the question that is on its way. */
    ask(): Promise<void> {
        this.next ??= (async () => {
            await this.running;
            this.next = undefined;
            await (this.running = this.run());
        })();

        return this.next;
    }

    private async run(): Promise<void> {
        clearTimeout(this.timer);
        if (!this.isSeen || !CoreNetwork.isOnline()) {
            return;
        }

        let hasNews = false;
        this.askedAt = performance.now();
        try {
            hasNews = await this.question();
            this.hasFailed = false;
        } catch {
            this.hasFailed = true;
        }
        this.pause = hasNews ? this.interval : Math.min(this.pause * GROWTH, this.interval * LONGEST);
        this.plan();
    }

    private plan(): void {
        clearTimeout(this.timer);
        if (this.hasBegun && !this.isDestroyed) {
            this.timer = setTimeout(() => void this.ask(), this.pause);
        }
    }

    private setInSight(isInSight: boolean): void {
        const isBack = isInSight && !this.isInSight;

        this.isInSight = isInSight;
        if (isBack) {
            this.comeBack();
        }
    }

    private comeBack(): void {
        this.pause = this.interval;
        if (this.hasBegun) {
            void this.ask();
        }
    }
}
