import { NgTemplateOutlet } from '@angular/common';
import {
    Component,
    ContentChild,
    ElementRef,
    EventEmitter,
    inject,
    Input,
    type OnChanges,
    type OnDestroy,
    Output,
    TemplateRef,
    ViewChild,
} from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import type { CoreSwipeSlidesItemsManager } from '@core/classes/items-management/swipe-slides-items-manager';
import { CorePlatform } from '@core/services/platform';
import { CoreDomUtils } from '@core/services/utils/dom';
import { VerticalPoint } from '@core/services/utils/dom/measures';
import { CoreDirectivesRegistry } from '@core/singletons/directives-registry';
import { CoreMath } from '@core/singletons/math';
import { nextTick } from '@core/utils/timing';

/** Milliseconds without scrolling that count as its end, in browsers that don't tell of it. */
const SCROLL_PAUSE = 150;

export interface SwipeSlidesOptions {
    /** Position of the slide that is shown first. That of the source's initial item unless given. */
    initialSlide?: number;

    /** Brings the top of the slides back into view when another one is shown. */
    scrollOnChange?: 'top' | 'none';

    /** Has the slides as high as the one that is shown. */
    autoHeight?: boolean;

    /** Whether each slide holds something that takes the focus. Then the slides themselves are no stop of the Tab key. */
    hasControls?: boolean;
}

export interface SwipeSlideItemData<Item = unknown> {
    index: number;
    item: Item;
}

/**
 * Shows items one at a time; the user swipes from one to the next:
 *
 *     <core-swipe-slides [manager]="manager">
 *         <ng-template let-item="item" let-active="active">…</ng-template>
 *     </core-swipe-slides>
 *
 * A text in it that may hold films has `[disabled]="!active"`: they would go on talking out of sight.
 */
@Component({
    selector: 'core-swipe-slides',
    imports: [NgTemplateOutlet],
    template: `
        @if (loaded) {
            <div
                #slider
                class="core-slides"
                [tabindex]="options.hasControls ? -1 : 0"
                [class.core-slides-auto-height]="options.autoHeight"
                (scroll)="slidesScrolled()"
                (scrollend)="slideDidChange()"
            >
                @for (item of items; track manager!.getItemId(item)) {
                    <div class="core-slide" [attr.inert]="isActive($index) ? null : ''">
                        <ng-container *ngTemplateOutlet="template; context: { item, active: isActive($index) }" />
                    </div>
                }
            </div>
        }
    `,
    styleUrl: './swipe-slides.scss',
})
export class CoreSwipeSlidesComponent<Item = unknown> implements OnChanges, OnDestroy {
    @Input() manager?: CoreSwipeSlidesItemsManager<Item>;
    @Input() options: SwipeSlidesOptions = {};

    /** While the user is still moving it. */
    @Output() readonly onWillChange = new EventEmitter<SwipeSlideItemData<Item>>();
    @Output() readonly onDidChange = new EventEmitter<SwipeSlideItemData<Item>>();

    @ContentChild(TemplateRef) template?: TemplateRef<{ item: Item; active: boolean }>;

    @ViewChild('slider')
    set sliderRef(slider: ElementRef<HTMLElement> | undefined) {
        this.slider = slider?.nativeElement;
        if (this.slider) {
            this.resizes.observe(this.slider);
        }
    }

    /** During a swipe both slides count. */
    protected activeSlideIndexes: number[] = [];
    private slider?: HTMLElement;
    private shownIndex = 0;
    /** What was chosen and isn't there yet. The slides on the way to it are only passed. */
    private target?: Item;
    /** Brings items that have just come into the page. */
    private update?: Promise<void>;
    private unsubscribe?: () => void;
    private scrollEnd?: ReturnType<typeof setTimeout>;
    private readonly element: HTMLElement = inject(ElementRef).nativeElement;
    private readonly content = inject(IonContent, { optional: true });
    private width = 0;
    /** Out of sight, as while their page still loads, slides can't be moved. */
    private readonly resizes = new ResizeObserver(([{ contentRect }]) => {
        if (contentRect.width !== this.width) {
            this.width = contentRect.width;
            this.stayInPlace();
        }
    });

    constructor() {
        CoreDirectivesRegistry.register(this.element, this);
    }

    get items(): Item[] {
        return this.manager?.getSource().getItems() ?? [];
    }

    get loaded(): boolean {
        return !!this.manager?.getSource().isLoaded();
    }

    ngOnChanges(): void {
        if (!this.unsubscribe && this.manager) {
            void this.initialize(this.manager);
        }
    }

    ngOnDestroy(): void {
        this.unsubscribe?.();
        this.resizes.disconnect();
        clearTimeout(this.scrollEnd);
    }

    isActive(index: number): boolean {
        return this.activeSlideIndexes.includes(index);
    }

    /** Does nothing when there is no such item. */
    async slideToItem(item: Item, animated = true): Promise<void> {
        await this.slideToIndex(this.getIndex(item), animated);
    }

    async slideToIndex(index: number, animated = true): Promise<void> {
        await this.update;
        const item = this.items[index];
        if (item === undefined) {
            return;
        }

        if (index === this.shownIndex && !this.isSelected(item)) {
            // A new list has put it where the old one was: no scrolling will tell of it.
            this.select(index, item);
        } else if (index !== this.getIndexInView()) {
            this.target = item;
        }
        this.moveTo(index, animated);
    }

    async slideNext(animated = true): Promise<void> {
        await this.slideToIndex(this.shownIndex + 1, animated);
    }

    async slidePrev(animated = true): Promise<void> {
        await this.slideToIndex(this.shownIndex - 1, animated);
    }

    /** Another slide has come to cover most of the width. */
    protected slidesScrolled(): void {
        if (!('onscrollend' in window)) {
            clearTimeout(this.scrollEnd);
            this.scrollEnd = setTimeout(() => this.slideDidChange(), SCROLL_PAUSE);
        }
        if (this.target === undefined || this.getIndexInView() === this.getIndex(this.target)) {
            this.followScroll();
        }
    }

    protected slideDidChange(): void {
        // The user may have stopped it on its way.
        this.followScroll();

        const index = this.getIndexInView();
        const item = this.items[index];

        if (this.activeSlideIndexes.length === 1 && this.isActive(index)) {
            return;
        }

        this.activeSlideIndexes = item === undefined ? [] : [index];
        if (item !== undefined) {
            this.onDidChange.emit({ index, item });
            void this.scrollToTop();
        }
    }

    private followScroll(): void {
        const index = this.getIndexInView();
        const item = this.items[index];

        this.target = undefined;
        if (index !== this.shownIndex && item !== undefined) {
            this.shownIndex = index;
            this.activeSlideIndexes = [...this.activeSlideIndexes, index];
            this.manager?.setSelectedItem(item);
            this.onWillChange.emit({ index, item });
            void this.scrollToTop();
        }
    }

    private async initialize(manager: CoreSwipeSlidesItemsManager<Item>): Promise<void> {
        const source = manager.getSource();

        this.unsubscribe = source.addListener({ onItemsUpdated: () => (this.update = this.keepItem(manager)) });
        await source.waitForLoaded();
        if (!this.items.length) {
            return;
        }

        const wanted = this.options.initialSlide ?? source.getInitialItemIndex();
        const index = CoreMath.clamp(wanted, 0, this.items.length - 1);

        this.select(index, this.items[index]);
        this.moveTo(index, false);
    }

    private isSelected(item: Item): boolean {
        const selected = this.manager?.getSelectedItem() ?? null;

        return selected !== null && this.manager?.getItemId(selected) === this.manager?.getItemId(item);
    }

    private select(index: number, item: Item): void {
        this.shownIndex = index;
        this.activeSlideIndexes = [index];
        this.manager?.setSelectedItem(item);
        this.onWillChange.emit({ index, item });
        this.onDidChange.emit({ index, item });
    }

    /** Items can come in before the one that is shown. */
    private async keepItem(manager: CoreSwipeSlidesItemsManager<Item>): Promise<void> {
        const item = manager.getSelectedItem();
        const index = item === null ? -1 : manager.getSource().getItemIndex(item);
        const hasMoved = index !== this.shownIndex;

        if (index >= 0 && hasMoved) {
            this.shownIndex = index;
            this.activeSlideIndexes = [index];
        }
        await nextTick();
        if (hasMoved) {
            this.stayInPlace();
        }
    }

    private stayInPlace(): void {
        const index = this.target === undefined ? this.shownIndex : this.getIndex(this.target);

        if (index >= 0) {
            this.moveTo(index, false);
        }
    }

    private getIndex(item: Item): number {
        return this.manager?.getSource().getItemIndex(item) ?? -1;
    }

    private getIndexInView(): number {
        const { slider } = this;

        return slider?.clientWidth ? Math.round(Math.abs(slider.scrollLeft) / slider.clientWidth) : this.shownIndex;
    }

    private moveTo(index: number, animated: boolean): void {
        const { slider } = this;
        if (!slider) {
            return;
        }

        const behavior = animated && !CorePlatform.prefersReducedMotion() ? 'smooth' : 'instant';
        slider.scrollTo({ left: index * slider.clientWidth * (CorePlatform.isRTL ? -1 : 1), behavior });
    }

    private async scrollToTop(): Promise<void> {
        if (this.options.scrollOnChange !== 'top') {
            return;
        }

        const scrollElement = await this.content?.getScrollElement();
        if (!scrollElement || CoreDomUtils.isElementOutsideOfScreen(scrollElement, this.element, VerticalPoint.TOP)) {
            this.element.scrollIntoView({ behavior: CorePlatform.prefersReducedMotion() ? 'instant' : 'smooth' });
        }
    }
}
