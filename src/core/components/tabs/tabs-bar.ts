/*
 * Keeps the selected tab's button in view inside a sideways scroller, and tells through two
 * signals whether more buttons lie before or after what is seen. A resize observer sets both at
 * the start and whenever the scroller or its list changes size. Scrolling afterwards touches only
 * the signals, while a change of selection is noticed after each check of the view. All positions
 * are read from the DOM, so the buttons must have been rendered first.
 */
import {
    type AfterViewChecked,
    type AfterViewInit,
    Component,
    ElementRef,
    inject,
    Input,
    NgZone,
    type OnDestroy,
    signal,
    ViewChild,
} from '@angular/core';
import type { CoreAriaRoleTab } from '@core/classes/aria-role-tab';
import type { TabItem } from '@core/classes/tabs';
import { BASIC_PARTS } from '@core/components/parts';
import { CorePlatform } from '@core/services/platform';

/** Of the arrows, which lie above the buttons. */
const ARROW_WIDTH = 44;

/** Where a tab's icon stands; "icon-hide" and "label-hide" leave one of both out. */
export type TabLayout = 'icon-top' | 'icon-start' | 'icon-end' | 'icon-bottom' | 'icon-hide' | 'label-hide';

/** The buttons of tabs. Those that have no room are reached by swiping, or with the arrows at both ends. */
@Component({
    selector: 'core-tabs-bar',
    imports: [BASIC_PARTS],
    templateUrl: './tabs-bar.html',
    styleUrl: './tabs-bar.scss',
})
export class CoreTabsBarComponent implements AfterViewChecked, AfterViewInit, OnDestroy {
    @Input({ required: true }) tabs!: TabItem[];
    @Input({ required: true }) action!: CoreAriaRoleTab;
    @Input() selected?: string;
    @Input() layout: TabLayout = 'icon-hide';

    @ViewChild('scroller', { static: true }) protected scroller!: ElementRef<HTMLElement>;
    @ViewChild('list', { static: true }) protected list!: ElementRef<HTMLElement>;

    protected readonly hasMoreBefore = signal(false);
    protected readonly hasMoreAfter = signal(false);
    private readonly zone = inject(NgZone);
    /**
     * An observer also reports once when it starts to observe, so the first position and the first
     * arrows come from here too.
     */
    private readonly resizeObserver = new ResizeObserver(() => {
        this.revealSelected();
        this.updateArrows();
    });
    private revealed?: string;

    ngAfterViewInit(): void {
        const { nativeElement } = this.scroller;

        this.resizeObserver.observe(nativeElement);
        // Words can come later, and grow.
        this.resizeObserver.observe(this.list.nativeElement);
        // Scroll events come in great numbers; outside the zone they start no change detection,
        // and the signals still tell the template when an arrow has to come or go.
        this.zone.runOutsideAngular(() => nativeElement.addEventListener('scroll', () => this.updateArrows()));
    }

    ngAfterViewChecked(): void {
        // Scrolls only when the selection is a new one. Doing it at each check would pull the bar
        // back while someone swipes through it.
        if (this.selected !== this.revealed) {
            this.revealed = this.selected;
            this.revealSelected();
        }
    }

    ngOnDestroy(): void {
        this.resizeObserver.disconnect();
    }

    /** Turns to the next buttons, or to those before. */
    protected slide(direction: 1 | -1): void {
        const { left, right } = this.scroller.nativeElement.getBoundingClientRect();
        const isHidden = (button: HTMLElement): boolean => {
            const box = button.getBoundingClientRect();

            // Forward is to the right, but to the left when the page runs from right to left, so
            // the same edge serves "forward, RTL" and "back, LTR". A button under an arrow counts
            // as hidden; the one pixel allows for fractions.
            return direction > 0 === CorePlatform.isRTL
                ? box.left < left + ARROW_WIDTH - 1
                : box.right > right - ARROW_WIDTH + 1;
        };
        const buttons = [...this.list.nativeElement.children] as HTMLElement[];

        // Either way the nearest hidden button is taken: the first one going forward, the last one
        // going back. Reversing is harmless to the page, as the array is a copy.
        (direction > 0 ? buttons.find(isHidden) : buttons.reverse().find(isHidden))?.scrollIntoView({
            inline: direction > 0 ? 'start' : 'end',
            block: 'nearest',
            behavior: CorePlatform.prefersReducedMotion() ? 'instant' : 'smooth',
        });
    }

    private revealSelected(): void {
        const { nativeElement } = this.scroller;
        const button = this.list.nativeElement.querySelector<HTMLElement>('[aria-selected=true]');

        if (button) {
            const start = button.offsetLeft - ARROW_WIDTH;
            const end = button.offsetLeft + button.offsetWidth + ARROW_WIDTH;
            // Moves no further than needed. With 300 pixels of room and a button from 400 to 500,
            // start is 356 and end 544: from 0 it scrolls to 244, from 500 back to 356, and at 300
            // it stays. If the button is too wide for the room, its start wins.
            nativeElement.scrollLeft = Math.min(
                start,
                Math.max(nativeElement.scrollLeft, end - nativeElement.clientWidth),
            );
        }
    }

    private updateArrows(): void {
        const { clientWidth, scrollLeft, scrollWidth } = this.scroller.nativeElement;
        // From right to left, it is negative.
        const position = Math.abs(scrollLeft);

        // Positions can be fractions, so less than a pixel from either end counts as being there;
        // otherwise an arrow could stay with nothing left to show.
        this.hasMoreBefore.set(position > 1);
        this.hasMoreAfter.set(position + clientWidth < scrollWidth - 1);
    }
}
