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
import { getTextSize } from '@core/utils/text-size';

/** With text of the usual size. */
const MIN_TAB_WIDTH = 90;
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

    @ViewChild('list', { static: true }) protected list!: ElementRef<HTMLElement>;

    /** Position of the first button that can be seen. */
    protected readonly firstVisible = signal(0);
    private readonly width = signal(0);
    /** 1 is the usual one. Read while nothing has changed: asked at each redraw, the browser would style the page anew. */
    private readonly textSize = signal(1);
    private readonly element: HTMLElement = inject(ElementRef).nativeElement;
    private readonly zone = inject(NgZone);
    private readonly resizeObserver = new ResizeObserver(() => {
        this.width.set(this.element.offsetWidth);
        this.textSize.set(getTextSize());
    });
    private revealed?: string;
    private isInTransition = false;
    private scrollEnd?: ReturnType<typeof setTimeout>;

    ngAfterViewInit(): void {
        this.resizeObserver.observe(this.element);
        this.zone.runOutsideAngular(() => this.list.nativeElement.addEventListener('scroll', () => this.scrolled()));
    }

    ngAfterViewChecked(): void {
        if (this.width() && this.selected !== this.revealed) {
            this.revealed = this.selected;
            this.revealSelected();
        }
    }

    ngOnDestroy(): void {
        this.resizeObserver.disconnect();
        clearTimeout(this.scrollEnd);
    }

    protected hasArrows(): boolean {
        return this.tabs.length > this.countFitting(this.width());
    }

    protected getShownCount(): number {
        const maxCount = this.countFitting(this.hasArrows() ? this.width() - 2 * ARROW_WIDTH : this.width());

        return Math.min(maxCount, this.tabs.length);
    }

    /** Turns to the next buttons, or to those before. */
    protected slide(direction: 1 | -1): void {
        if (this.isInTransition) {
            return;
        }

        this.isInTransition = true;
        this.scrollTo(
            this.firstVisible() + direction * this.getShownCount(),
            CorePlatform.prefersReducedMotion() ? 'instant' : 'smooth',
        );
        this.scrolled();
    }

    private revealSelected(): void {
        const index = this.tabs.findIndex(tab => tab.id === this.selected);
        const first = this.firstVisible();

        if (index >= 0 && (index < first || index >= first + this.getShownCount())) {
            this.scrollTo(index, 'instant');
        }
    }

    private scrollTo(index: number, behavior: ScrollBehavior): void {
        const buttons = this.getButtons();
        const button = buttons[Math.max(0, Math.min(index, buttons.length - 1))];

        // From right to left, both positions are negative.
        this.list.nativeElement.scrollTo({ left: button.offsetLeft - buttons[0].offsetLeft, behavior });
    }

    private scrolled(): void {
        const width = this.getButtons()[0]?.offsetWidth;
        if (width) {
            this.firstVisible.set(Math.round(Math.abs(this.list.nativeElement.scrollLeft) / width));
        }

        clearTimeout(this.scrollEnd);
        this.scrollEnd = setTimeout(() => (this.isInTransition = false), 100);
    }

    private getButtons(): HTMLElement[] {
        return [...this.list.nativeElement.children] as HTMLElement[];
    }

    /** Before it is measured, as many as on a small phone. */
    private countFitting(width: number): number {
        return width ? Math.max(1, Math.floor(width / (MIN_TAB_WIDTH * this.textSize()))) : 3;
    }
}
