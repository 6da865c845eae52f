import { Injectable } from '@angular/core';
import { BehaviorSubject, distinctUntilChanged, map, type Observable, shareReplay } from 'rxjs';
import { CorePlatform } from '@core/services/platform';
import { CoreEvents } from '@core/singletons/events';
import { makeSingleton } from '@core/singletons/singletons';

/** Widths at which the layout of a screen may change. */
export enum Breakpoint {
    SMALL = 'sm',
    MEDIUM = 'md',
    LARGE = 'lg',
    XLARGE = 'xl',
}

export enum CoreScreenLayout {
    MOBILE = 'mobile',
    TABLET = 'tablet',
}

export enum CoreScreenOrientation {
    LANDSCAPE = 'landscape',
    PORTRAIT = 'portrait',
}

/** Which breakpoints the screen is at least as wide as. */
export type ReachedBreakpoints = Readonly<Record<Breakpoint, boolean>>;

export const BREAKPOINT_NAMES = [Breakpoint.SMALL, Breakpoint.MEDIUM, Breakpoint.LARGE, Breakpoint.XLARGE] as const;

/** In pixels. */
export const BREAKPOINT_WIDTHS: Readonly<Record<Breakpoint, number>> = {
    [Breakpoint.SMALL]: 576,
    [Breakpoint.MEDIUM]: 768,
    [Breakpoint.LARGE]: 992,
    [Breakpoint.XLARGE]: 1200,
};

/** For browsers that don't know how the device is held. Elsewhere it misleads: a keyboard can make a window wide. */
const LANDSCAPE = matchMedia('(orientation: landscape)');

/** Tells how much room there is: a phone's, or a tablet's, where lists and details stand side by side. */
@Injectable({ providedIn: 'root' })
export class CoreScreenService {
    private readonly reached = new BehaviorSubject<ReachedBreakpoints>({
        [Breakpoint.SMALL]: false,
        [Breakpoint.MEDIUM]: false,
        [Breakpoint.LARGE]: false,
        [Breakpoint.XLARGE]: false,
    });

    /** The current breakpoints first, then each change. */
    readonly breakpointsObservable: Observable<ReachedBreakpoints> = this.reached.asObservable();
    /** The current layout first, then each change. */
    readonly layoutObservable: Observable<CoreScreenLayout> = this.reached.pipe(
        map(breakpoints => this.calculateLayout(breakpoints)),
        distinctUntilChanged(),
        shareReplay({ bufferSize: 1, refCount: false }),
    );

    get breakpoints(): ReachedBreakpoints {
        return this.reached.value;
    }

    get layout(): CoreScreenLayout {
        return this.calculateLayout(this.breakpoints);
    }

    get isMobile(): boolean {
        return this.layout === CoreScreenLayout.MOBILE;
    }

    get isTablet(): boolean {
        return this.layout === CoreScreenLayout.TABLET;
    }

    get orientation(): CoreScreenOrientation {
        const isLandscape = screen.orientation?.type.startsWith('landscape') ?? LANDSCAPE.matches;

        return isLandscape ? CoreScreenOrientation.LANDSCAPE : CoreScreenOrientation.PORTRAIT;
    }

    get isPortrait(): boolean {
        return this.orientation === CoreScreenOrientation.PORTRAIT;
    }

    get isLandscape(): boolean {
        return this.orientation === CoreScreenOrientation.LANDSCAPE;
    }

    /** Follows the width of the screen. Until then it counts as a phone's. */
    watchViewport(): void {
        for (const breakpoint of BREAKPOINT_NAMES) {
            const query = matchMedia(`(min-width: ${BREAKPOINT_WIDTHS[breakpoint]}px)`);

            this.updateBreakpointVisibility(breakpoint, query.matches);
            query.addEventListener('change', ({ matches }) => this.updateBreakpointVisibility(breakpoint, matches));
        }
    }

    /** Announces each turn of the device. */
    async watchOrientation(): Promise<void> {
        await CorePlatform.ready();

        (screen.orientation ?? LANDSCAPE).addEventListener('change', () =>
            CoreEvents.trigger(CoreEvents.ORIENTATION_CHANGE, { orientation: this.orientation }),
        );
    }

    protected updateBreakpointVisibility(breakpoint: Breakpoint, isReached: boolean): void {
        if (this.breakpoints[breakpoint] !== isReached) {
            this.reached.next({ ...this.breakpoints, [breakpoint]: isReached });
        }
    }

    protected calculateLayout(breakpoints: ReachedBreakpoints): CoreScreenLayout {
        return breakpoints[Breakpoint.MEDIUM] ? CoreScreenLayout.TABLET : CoreScreenLayout.MOBILE;
    }
}

export const CoreScreen = makeSingleton(CoreScreenService);
