import { type LocationChangeListener, PathLocationStrategy, PlatformLocation } from '@angular/common';
import { inject, Injectable } from '@angular/core';
import { makeSingleton } from '@core/singletons/singletons';
import { withoutObjectParams } from './object-params';

/** Set in the `state` of a navigation that leads back to an earlier page. */
export const GOES_BACK = 'goesBack';

/** Browsers keep 50 entries. */
const MAX_ENTRIES = 50;

/** In milliseconds. Where a frame has entries of its own, the page may hear nothing of its arrival at another entry. */
const MAX_WAIT = 1000;

/** What each entry of the browser's history holds about itself, in `history.state`. */
interface Place {
    position: number;
    url: string;
    /** The addresses of the entries before it. */
    before: string[];
}

type State = Record<string, unknown> & { place?: Place };

/** A part of the browser's Navigation API, which TypeScript doesn't know yet, and older browsers don't have. */
interface Navigation {
    readonly currentEntry: { readonly index: number };
    entries(): { readonly key: string }[];
    traverseTo(key: string): Record<'committed' | 'finished', Promise<unknown>>;
}

/** What the router writes into an entry. */
interface Page {
    state: State;
    title: string;
    url: string;
    query: string;
}

/** The way to another entry, for which browsers need a few milliseconds. */
interface Journey {
    /** That of the entry. */
    position: number;
    onArrival?: () => void;
    /** Changes of the history that came meanwhile. */
    waiting: (() => void)[];
    timer: ReturnType<typeof setTimeout>;
}

/**
 * Keeps the browser's history such that each press of its "Back" is one step back. The router can only add a page or replace the
 * last one. So a page that leads back would add the earlier page once more, and the browser's "Back" would open again what was just
 * left, such as a form that was sent.
 *
 * Here, the earlier page takes the place of the one that is left. If it has an entry already, the browser then goes back to that.
 */
@Injectable({ providedIn: 'root' })
export class CoreHistoryService extends PathLocationStrategy {
    /**
     * Called when the browser's buttons lead to another page. Closes what lies above the page that is shown, which then stays.
     * Returns whether there was anything to close.
     */
    closeOverlay: () => boolean = () => false;

    /** Not `history.go()`, where possible: that also counts the pages that a frame has shown. */
    protected navigation = (window as { navigation?: Navigation }).navigation;

    /** The entry of the page that is shown. The browser is at another one while that page is asked whether it may be left. */
    private shown: Place = { position: 0, url: this.path(true), before: [] };

    /** Whether the page was opened by going back, and no entry was found for it yet: its first part may have one. */
    private isLookingBack = false;

    private journey?: Journey;

    /** Whether the app itself uses the browser's way back, rather than the user. */
    private isAppGoingBack = false;

    constructor() {
        super(inject(PlatformLocation));

        const state = this.getState();
        if (state?.place) {
            this.shown = state.place;
        } else {
            inject(PlatformLocation).replaceState({ ...state, place: this.shown }, '', this.shown.url);
        }
    }

    override pushState(state: State | null, title: string, url: string, query: string): void {
        const { [GOES_BACK]: goesBack, ...rest } = state ?? {};
        const page = { state: rest, title, url, query };

        this.whenSettled(() => {
            const current = this.getPlace();
            this.isLookingBack = !!goesBack || changesAccount(current.url, url);

            if (this.isLookingBack || isSamePage(current.url, url)) {
                this.showInPlace(page);
            } else {
                this.addEntry(page, getNext(current, url));
            }
        });
    }

    override replaceState(state: State | null, title: string, url: string, query: string): void {
        const { [GOES_BACK]: _, ...rest } = state ?? {};

        this.whenSettled(() => this.showInPlace({ state: rest, title, url, query }));
    }

    override onPopState(listener: LocationChangeListener): void {
        super.onPopState(event => {
            if (event.type !== 'popstate') {
                listener(event);

                return;
            }

            // Somebody who presses "Back" at the same moment gets elsewhere.
            const hasArrived = this.journey?.position === this.getPlace().position;
            this.endJourney();
            if (hasArrived) {
                // The router knows the page already.
                return;
            }

            if (this.isUserLeaving() && this.closeOverlay()) {
                this.historyGo();
            } else {
                this.isAppGoingBack = false;
                this.isLookingBack = false;
                listener(event);
            }
        });
    }

    override back(): void {
        this.isAppGoingBack = true;
        super.back();
    }

    /** The router calls it when a page refuses to be left. Its own count doesn't know of the steps that are made here. */
    override historyGo(): void {
        const place = this.getState()?.place;
        const steps = place ? this.shown.position - place.position : 0;

        if (steps) {
            this.travel(steps);
        }
    }

    /**
     * Adds an entry for the same page where there is none before it. Only then does the app hear of the browser's "Back", which would
     * leave it.
     */
    addStop(): void {
        this.whenSettled(() => {
            const place = this.getPlace();

            if (!place.position) {
                const page = { state: this.getState() ?? {}, title: '', url: place.url, query: '' };
                this.addEntry(page, getNext(place, place.url));
            }
        });
    }

    /** Leaves what `addStop()` has added. */
    removeStop(): void {
        this.whenSettled(() => {
            const { before, url } = this.getPlace();

            if (before.at(-1) === url) {
                this.travel(-1);
            }
        });
    }

    override getState(): State | null {
        return super.getState() as State | null;
    }

    /** Links to a part of a page add entries without the app. */
    private getPlace(): Place {
        return this.getState()?.place ?? getNext(this.shown, this.path(true));
    }

    private addEntry({ state, title, url, query }: Page, place: Place): void {
        this.shown = place;
        super.pushState({ ...state, place }, title, url, query);
    }

    private replaceEntry({ state, title, url, query }: Page, place: Place): void {
        this.shown = place;
        super.replaceState({ ...state, place }, title, url, query);
    }

    /** Shows a page in the entry of the current one. If it has an entry before that, the browser goes back there. */
    private showInPlace(page: Page): void {
        const { url } = page;
        const { position, before, url: current } = this.getPlace();
        const stepsToPage = this.isLookingBack ? countStepsTo(url, before) : Number(before.at(-1) === url);
        const steps = stepsToPage || countLeftAccount(before, current, url);

        this.isLookingBack &&= !stepsToPage;
        // The address changes at once, also while the browser is on its way back.
        this.replaceEntry(page, { position, url, before: steps === 1 ? before.with(-1, url) : before });

        if (steps) {
            this.travel(-steps, () => {
                const place = { position: position - steps, url, before: before.slice(0, -steps) };

                this.replaceEntry(page, place);
                if (steps > 1) {
                    // A new entry removes the pages between the two from the browser's way forward.
                    this.addEntry(page, getNext(place, url));
                    this.travel(-1);
                }
            });
        }
    }

    private travel(steps: number, onArrival?: () => void): void {
        const { navigation } = this;
        const entry = navigation?.entries()[navigation.currentEntry.index + steps];

        this.journey = {
            position: this.getPlace().position + steps,
            onArrival,
            waiting: [],
            timer: setTimeout(() => this.endJourney(), MAX_WAIT),
        };

        if (navigation && entry) {
            const { committed, finished } = navigation.traverseTo(entry.key);
            void Promise.allSettled([committed, finished]);
        } else {
            super.historyGo(steps);
        }
    }

    private endJourney(): void {
        const { journey } = this;
        if (!journey) {
            return;
        }

        clearTimeout(journey.timer);
        this.journey = undefined;

        const place = this.getPlace();
        if (place.position === journey.position) {
            this.shown = place;
            journey.onArrival?.();
        }
        journey.waiting.forEach(change => this.whenSettled(change));
    }

    /** Changes the history at once, or when the browser has reached the entry that it is on the way to. */
    private whenSettled(change: () => void): void {
        if (this.journey) {
            this.journey.waiting.push(change);
        } else {
            change();
        }
    }

    private isUserLeaving(): boolean {
        const place = this.getState()?.place;

        return !this.isAppGoingBack && !!place && place.position !== this.shown.position;
    }
}

export const CoreHistory = makeSingleton(CoreHistoryService);

const getNext = ({ position, url, before }: Place, next: string): Place => ({
    position: position + 1,
    url: next,
    before: [...before, url].slice(1 - MAX_ENTRIES),
});

const getPath = (url: string): string => url.replace(/[?#].*$/, '');

/** How far back a page has an entry: if possible under the same address, or else under the same path. 0 if it has none. */
function countStepsTo(url: string, before: string[]): number {
    const exact = before.lastIndexOf(url);
    const index = exact < 0 ? before.findLastIndex(address => getPath(address) === getPath(url)) : exact;

    return index < 0 ? 0 : before.length - index;
}

/** The same record gets another id each time that it is passed to a page. */
const isSamePage = (current: string, url: string): boolean =>
    current !== url && withoutObjectParams(current) === withoutObjectParams(url);

const isForSigningIn = (url: string): boolean => url.startsWith('/login');

/** These include the pages on which a site asks its user to sign in again, or for something else. */
const isOfAccount = (url: string): boolean => /^\/(main|login\/(reconnect|changepassword|sitepolicy))\b/.test(url);

const hasSignedIn = (current: string, url: string): boolean => isForSigningIn(current) && url.startsWith('/main');

const hasSignedOut = (current: string, url: string): boolean =>
    isOfAccount(current) && isForSigningIn(url) && !isOfAccount(url);

const changesAccount = (current: string, url: string): boolean =>
    hasSignedIn(current, url) || hasSignedOut(current, url);

/** Nobody who has signed in goes back to the pages for that, and nobody who has signed out to those of the account. */
function countLeftAccount(before: string[], current: string, url: string): number {
    const countLast = (isLeft: (address: string) => boolean): number =>
        before.length - 1 - before.findLastIndex(address => !isLeft(address));

    if (hasSignedIn(current, url)) {
        return countLast(isForSigningIn);
    }

    return hasSignedOut(current, url) ? countLast(isOfAccount) : 0;
}
