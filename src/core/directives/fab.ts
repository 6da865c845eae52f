/*
 * Adds the button's height to the bottom padding of the content around it, once the button has
 * been slotted there and again whenever the slot callback runs. The padding found at the start is
 * the base of every calculation, and destroying the directive writes it back.
 */
import { Directive, ElementRef, inject, type OnDestroy, type OnInit } from '@angular/core';
import { CoreDom } from '@core/singletons/dom';
import type { CoreCancellablePromise } from '@core/utils/cancellable-promise';

/** Height of the button before it has been drawn. */
const DEFAULT_HEIGHT = 56;

/** Keeps a floating button over the page, and free room for it below the page's end. */
@Directive({ selector: 'ion-fab[core-fab]' })
export class CoreFabDirective implements OnInit, OnDestroy {
    protected readonly element: HTMLElement = inject(ElementRef).nativeElement;
    protected content?: HTMLElement | null;
    protected initialPaddingBottom = 0;
    private slotPromise?: CoreCancellablePromise<void>;

    async ngOnInit(): Promise<void> {
        this.slotPromise = CoreDom.slotOnContent(this.element);
        await this.slotPromise;

        this.content = this.element.closest<HTMLElement>('ion-content');
        if (!this.content) {
            return;
        }

        // Must be read before the first calculatePlace, which overwrites the same property: read
        // later, it would include the button's height, which would then be added twice. A property
        // that isn't set parses to NaN and counts as 0.
        this.initialPaddingBottom =
            parseFloat(getComputedStyle(this.content).getPropertyValue('--padding-bottom')) || 0;
        this.calculatePlace();
        CoreDom.onElementSlot(this.element, () => this.calculatePlace());
    }

    calculatePlace(): void {
        const height = this.element.getBoundingClientRect().height || DEFAULT_HEIGHT;
        this.content?.style.setProperty('--padding-bottom', `${this.initialPaddingBottom + height}px`);
    }

    ngOnDestroy(): void {
        this.element.remove();
        this.content?.style.setProperty('--padding-bottom', `${this.initialPaddingBottom}px`);
        this.slotPromise?.cancel();
    }
}
