import { type AfterViewInit, Directive, ElementRef, inject, Input } from '@angular/core';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreUtils } from '@core/services/utils/utils';
import { CoreDom } from '@core/singletons/dom';

/** Gives the focus to a field when it is shown. */
@Directive({ selector: '[core-auto-focus]' })
export class CoreAutoFocusDirective implements AfterViewInit {
    @Input('core-auto-focus') autoFocus: boolean | string = true;

    protected readonly element: HTMLElement = inject(ElementRef).nativeElement;

    async ngAfterViewInit(): Promise<void> {
        if (CoreUtils.isFalseOrZero(this.autoFocus)) {
            return;
        }

        await CoreDom.waitToBeInDOM(this.element);
        await CoreDomUtils.focusElement(this.element);
    }
}
