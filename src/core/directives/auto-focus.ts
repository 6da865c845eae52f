/*
 * Waits until its element is in the document and then asks CoreDomUtils to focus it, unless the
 * input counts as false or zero.
 */
import { type AfterViewInit, Directive, ElementRef, inject, Input } from '@angular/core';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreDom } from '@core/singletons/dom';
import { isFalseOrZero } from '@core/utils/values';

/** Gives the focus to a field when it is shown. */
@Directive({ selector: '[core-auto-focus]' })
export class CoreAutoFocusDirective implements AfterViewInit {
    @Input('core-auto-focus') autoFocus: boolean | string = true;

    protected readonly element: HTMLElement = inject(ElementRef).nativeElement;

    async ngAfterViewInit(): Promise<void> {
        if (isFalseOrZero(this.autoFocus)) {
            return;
        }

        // Read before the wait, during which the focus may move: focusElement gets the element
        // that was active at the start.
        const { activeElement } = document;
        await CoreDom.waitToBeInDOM(this.element);
        await CoreDomUtils.focusElement(this.element, activeElement);
    }
}
