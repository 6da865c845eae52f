/*
 * Lets one finger drag the content sideways and, on release, asks the manager for the next or
 * previous item. A touch passes through `start`, which notes where it began, `move`, which decides
 * between swiping and scrolling, and then `end` or `reset`. They share `from`, `distance` and
 * `isSwiping`. Separately, on devices with a coarse pointer, a tour is requested once the content
 * is in the viewport, if the manager has a neighbour to go to.
 */
import { Directive, ElementRef, inject, Input, type OnChanges, type OnDestroy, type OnInit } from '@angular/core';
import type { CoreSwipeNavigationItemsManager } from '@core/classes/items-management/swipe-navigation-items-manager';
import type { UserTourHandle } from '@core/features/usertours/classes/options';
import { CorePlatform } from '@core/services/platform';
import { CoreDomUtils } from '@core/services/utils/dom';
import { NgZone } from '@core/singletons/angular';
import { CoreDirectivesRegistry } from '@core/singletons/directives-registry';
import { CoreDom } from '@core/singletons/dom';

/** How far the finger must go, in pixels. */
const ACTIVATION_THRESHOLD = 150;

/** How much of the finger's way the page follows. */
const SWIPE_FRICTION = 0.6;

/** A way that is less clearly sideways than this scrolls the page. */
const DIRECTION_THRESHOLD = 12;

/** Leads from the page of an item to its neighbours by swiping: `<ion-content [core-swipe-navigation]="manager">`. */
@Directive({
    selector: 'ion-content[core-swipe-navigation]',
    host: {
        '(touchstart)': 'start($event)',
        '(touchend)': 'end()',
        '(touchcancel)': 'reset()',
    },
})
export class CoreSwipeNavigationDirective implements OnChanges, OnInit, OnDestroy {
    @Input('core-swipe-navigation') manager?: CoreSwipeNavigationItemsManager;

    private readonly element: HTMLElement = inject(ElementRef).nativeElement;
    private readonly destroyed = new AbortController();
    /**
     * Where the finger went down. While it is undefined, `move` does nothing.
     */
    private from?: { x: number; y: number };
    private distance = 0;
    private isSwiping = false;
    /**
     * Kept to be cancelled on destroy, and as the mark that waiting has begun: a later change of
     * the manager doesn't start it again.
     */
    private inViewport?: ReturnType<typeof CoreDom.waitToBeInViewport>;
    private tour?: Promise<UserTourHandle | null>;

    constructor() {
        CoreDirectivesRegistry.register(this.element, this);
    }

    ngOnChanges(): void {
        // Who has a mouse can't swipe.
        if (this.manager && !this.inViewport && matchMedia('(any-pointer: coarse)').matches) {
            this.inViewport = CoreDom.waitToBeInViewport(this.element);
            // `manager` is read anew here, since the input may have changed during the wait.
            void this.inViewport.then(() => {
                if (this.manager?.hasNeighbour(1) || this.manager?.hasNeighbour(-1)) {
                    this.tour = this.showTour();
                }
            });
        }
    }

    ngOnInit(): void {
        // Only a listener that isn't passive can keep the page from scrolling. Nothing is drawn anew for each move.
        NgZone.runOutsideAngular(() =>
            this.element.addEventListener('touchmove', event => this.move(event), {
                passive: false,
                signal: this.destroyed.signal,
            }),
        );
    }

    ngOnDestroy(): void {
        // Aborting removes the touchmove listener. The tour may still be loading, so it is
        // cancelled once its promise has given a handle.
        this.destroyed.abort();
        this.inViewport?.cancel();
        void this.tour?.then(tour => tour?.cancel());
    }

    /** Opens the item on the right. */
    swipeLeft(): void {
        void this.open(CorePlatform.isRTL ? 'previous' : 'next');
    }

    /** Opens the item on the left. */
    swipeRight(): void {
        void this.open(CorePlatform.isRTL ? 'next' : 'previous');
    }

    protected start({ touches, target }: TouchEvent): void {
        const [touch] = touches;

        this.from =
            this.manager && touches.length === 1 && !this.scrollsSideways(target as Element)
                ? { x: touch.clientX, y: touch.clientY }
                : undefined;
    }

    protected end(): void {
        const { distance, isSwiping } = this;

        // `reset` clears the distance and the flag, so both are copied before it runs.
        this.reset();
        // A distance of -160 opens the item on the right, 160 the one on the left, and 140 opens
        // nothing.
        if (isSwiping && Math.abs(distance) >= ACTIVATION_THRESHOLD) {
            if (distance < 0) {
                this.swipeLeft();
            } else {
                this.swipeRight();
            }
        }
    }

    protected reset(): void {
        this.from = undefined;
        this.distance = 0;
        this.isSwiping = false;

        // The style is cleared at once, and only the animation shows the way back from the last
        // offset. After a plain tap there is no transform, so nothing is animated.
        const { transform } = this.element.style;
        this.element.style.transform = '';
        if (transform && !matchMedia('(prefers-reduced-motion: reduce)').matches) {
            this.element.animate({ transform: [transform, 'none'] }, { duration: 200, easing: 'ease-out' });
        }
    }

    private async open(neighbour: 'next' | 'previous'): Promise<void> {
        try {
            await (neighbour === 'next' ? this.manager?.navigateToNextItem() : this.manager?.navigateToPreviousItem());
        } catch (error) {
            // It may be on a part of the list that has yet to come.
            void CoreDomUtils.showErrorModal(error);
        }
    }

    private async showTour(): Promise<UserTourHandle | null> {
        const [{ CoreUserTours }, { CoreSwipeNavigationTourComponent }] = await Promise.all([
            import('@core/features/usertours/services/user-tours'),
            import('@core/features/usertours/components/swipe-navigation-tour/swipe-navigation-tour'),
        ]);

        return CoreUserTours.showIfPending({
            id: 'swipe-navigation',
            component: CoreSwipeNavigationTourComponent,
            watch: this.element,
        });
    }

    private move(event: TouchEvent): void {
        const [touch] = event.touches;
        if (!this.from) {
            return;
        }

        this.distance = touch.clientX - this.from.x;

        const vertical = Math.abs(touch.clientY - this.from.y);
        // The vertical way is checked first: 13 pixels down give the touch up until the next
        // touchstart, even with 40 sideways. With 5 down and 13 sideways it becomes a swipe, and
        // from then on vertical movement no longer matters. Up to 12 both ways, nothing is decided
        // yet.
        if (!this.isSwiping) {
            if (vertical > DIRECTION_THRESHOLD) {
                this.from = undefined;

                return;
            }
            this.isSwiping = Math.abs(this.distance) > DIRECTION_THRESHOLD;
        }

        if (this.isSwiping) {
            event.preventDefault();
            // A finger that has gone -100 pixels shifts the page by -60.
            this.element.style.transform = `translateX(${this.distance * SWIPE_FRICTION}px)`;
        }
    }

    /** Wide tables and formulas are moved, not the page. */
    private scrollsSideways(target: Element): boolean {
        // Climbs from the touched element and stops before the content itself, whose own overflow
        // doesn't count.
        for (
            let element: Element | null = target;
            element && element !== this.element;
            element = element.parentElement
        ) {
            // The spare pixel allows for widths that are rounded to integers. Overflow alone isn't
            // enough: the style must also let the element scroll.
            if (
                element.scrollWidth > element.clientWidth + 1 &&
                /auto|scroll/.test(getComputedStyle(element).overflowX)
            ) {
                return true;
            }
        }

        return false;
    }
}
