import { type LocationChangeListener, PathLocationStrategy, PlatformLocation } from '@angular/common';
import { inject, Injectable } from '@angular/core';
import { makeSingleton } from '@core/singletons/singletons';
import { withoutObjectParams } from './object-params';

/** Set in the `state` of a navigation that leads back to an earlier page. */
export const GOES_BACK = 'goesBack';

/** Browsers keep 50 entries. */
const MAX_ENTRIES = 50;

/** Going to another entry takes a few milliseconds. Where a frame has entries of its own, the page may hear nothing of it. */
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

/**
 * Keeps the browser's history such that each press of its "Back" is one step back. The router can only add a page or replace the
 * last one. So a page that leads back would add the earlier page once more, and the browser's "Back" would open again what was just
 * left, such as a form that was sent.
 *
 * Here, the earlier page takes the place of the one that is left. If it has an entry already, the browser then goes back to that.
 */
@Injectable({ providedIn: 'root' })
export class CoreHistoryService extends PathLocationStrategy {
    /** Asked when the browser's buttons lead to another page. Returns whether the one that is shown stays. */
    mustStay: () => boolean = () => false;

    /** Not `history.go()`, where possible: that also counts the pages that a frame has shown. */
    protected navigation = (window as { navigation?: Navigation }).navigation;

    /** The entry of the page that is shown. The browser is at another one while that page is asked whether it may be left. */
    private shown: Place = { position: 0, url: this.path(true), before: [] };

    /** Whether the page was opened by going back, and no entry was found for it yet: its first part may have one. */
    private isLookingBack = false;

    /** The entry that the browser is on the way to, and what is to be done there. */
    private target?: {
        position: number;
        arrive?: () => void;
        then: (() => void)[];
        timer: ReturnType<typeof setTimeout>;
    };

    private isCalledBack = false;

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
        this.whenThere(() => {
            const current = this.getPlace();

            if (state?.[GOES_BACK] || changesAccount(current.url, url)) {
                this.isLookingBack = true;
                this.replaceState(state, title, url, query);
            } else if (isSamePage(current.url, url)) {
                this.replaceState(state, title, url, query);
            } else {
                const place = getNext(current, url);

                this.isLookingBack = false;
                this.shown = place;
                super.pushState({ ...state, place }, title, url, query);
            }
        });
    }

    override replaceState(state: State | null, title: string, url: string, query: string): void {
        const { [GOES_BACK]: _, ...rest } = state ?? {};

        this.whenThere(() => {
            const write = (place: Place): void => {
                this.shown = place;
                super.replaceState({ ...rest, place }, title, url, query);
            };
            const { position, before, url: current } = this.getPlace();
            const steps = this.countSteps(before, url) || countLeftAccount(before, current, url);

            write({ position, url, before: steps === 1 ? before.with(-1, url) : before });
            if (!steps) {
                return;
            }

            this.go(-steps, () => {
                const place = { position: position - steps, url, before: before.slice(0, -steps) };

                write(place);
                if (steps > 1) {
                    // Whatever is added takes the pages between the two from the browser's way forward.
                    super.pushState({ ...rest, place: getNext(place, url) }, title, url, query);
                    this.go(-1);
                }
            });
        });
    }

    override onPopState(listener: LocationChangeListener): void {
        super.onPopState(event => {
            if (event.type !== 'popstate') {
                listener(event);
            } else if (this.arrive()) {
                // The router knows the page already.
            } else if (this.isLeaving() && this.mustStay()) {
                this.historyGo();
            } else {
                this.isCalledBack = false;
                this.isLookingBack = false;
                listener(event);
            }
        });
    }

    override back(): void {
        this.isCalledBack = true;
        super.back();
    }

    /** The router calls it when a page refuses to be left. Its own count doesn't know of the steps that are made here. */
    override historyGo(): void {
        const place = this.getState()?.place;
        const steps = place ? this.shown.position - place.position : 0;

        if (steps) {
            this.go(steps);
        }
    }

    /**
     * Adds an entry for the same page where there is none before it. Only then does the app hear of the browser's "Back", which would
     * leave it.
     */
    addStop(): void {
        this.whenThere(() => {
            const place = this.getPlace();

            if (!place.position) {
                this.shown = getNext(place, place.url);
                super.pushState({ ...this.getState(), place: this.shown }, '', place.url, '');
            }
        });
    }

    /** Leaves what `addStop()` has added. */
    removeStop(): void {
        this.whenThere(() => {
            const { before, url } = this.getPlace();

            if (before.at(-1) === url) {
                this.go(-1);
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

    /** How far back the address has an entry. */
    private countSteps(before: string[], url: string): number {
        if (!this.isLookingBack) {
            return before.at(-1) === url ? 1 : 0;
        }

        const exact = before.lastIndexOf(url);
        const index = exact < 0 ? before.findLastIndex(address => getPath(address) === getPath(url)) : exact;
        this.isLookingBack = index < 0;

        return index < 0 ? 0 : before.length - index;
    }

    private go(steps: number, arrive?: () => void): void {
        const { navigation } = this;
        const entry = navigation?.entries()[navigation.currentEntry.index + steps];

        this.target = {
            position: this.getPlace().position + steps,
            arrive,
            then: [],
            timer: setTimeout(() => this.arrive(), MAX_WAIT),
        };

        if (navigation && entry) {
            const { committed, finished } = navigation.traverseTo(entry.key);
            void Promise.allSettled([committed, finished]);
        } else {
            super.historyGo(steps);
        }
    }

    /** Returns whether the browser is where it was sent to. Somebody who presses "Back" at the same moment gets elsewhere. */
    private arrive(): boolean {
        const { target } = this;
        const place = this.getPlace();
        const isThere = place.position === target?.position;

        clearTimeout(target?.timer);
        this.target = undefined;
        if (isThere) {
            this.shown = place;
            target?.arrive?.();
        }
        target?.then.forEach(write => this.whenThere(write));

        return isThere;
    }

    private whenThere(write: () => void): void {
        if (this.target) {
            this.target.then.push(write);
        } else {
            write();
        }
    }

    private isLeaving(): boolean {
        const place = this.getState()?.place;

        return !this.isCalledBack && !!place && place.position !== this.shown.position;
    }
}

export const CoreHistory = makeSingleton(CoreHistoryService);

const getNext = ({ position, url, before }: Place, next: string): Place => ({
    position: position + 1,
    url: next,
    before: [...before, url].slice(1 - MAX_ENTRIES),
});

const getPath = (url: string): string => url.replace(/[?#].*$/, '');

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
