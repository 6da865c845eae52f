/*
 * Passes on what CoreDom reports as a click on the element, and keeps the element's tabindex in
 * step with the disabled input. Angular calls ngOnChanges before ngOnInit, so the first value of
 * disabled can come before the element is set up; ngOnInit therefore applies it again after the
 * setup.
 */
import {
    booleanAttribute,
    Directive,
    ElementRef,
    EventEmitter,
    inject,
    Input,
    type OnChanges,
    type OnInit,
    Output,
    type SimpleChanges,
} from '@angular/core';
import { CoreDom } from '@core/singletons/dom';

/** Makes any element act as a button, for the pointer and the keyboard. */
@Directive({ selector: '[ariaButtonClick]' })
export class CoreAriaButtonClickDirective implements OnInit, OnChanges {
    /** Takes the element out of the keyboard's order. */
    @Input({ transform: booleanAttribute }) disabled = false;
    @Output() readonly ariaButtonClick = new EventEmitter<Event>();

    protected readonly element: HTMLElement = inject(ElementRef).nativeElement;

    ngOnInit(): void {
        CoreDom.initializeClickableElementA11y(this.element, event => this.ariaButtonClick.emit(event));
        this.updateTabIndex();
    }

    ngOnChanges(changes: SimpleChanges): void {
        if (changes['disabled']) {
            this.updateTabIndex();
        }
    }

    private updateTabIndex(): void {
        const tabIndex = this.element.getAttribute('tabindex');
        // Only 0 and -1 are swapped: a missing tabindex, or one such as 2, stays as it is.
        if (tabIndex === '0' && this.disabled) {
            this.element.setAttribute('tabindex', '-1');
        } else if (tabIndex === '-1' && !this.disabled) {
            this.element.setAttribute('tabindex', '0');
        }
    }
}
