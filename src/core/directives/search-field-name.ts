import { type AfterViewInit, Directive, ElementRef, inject } from '@angular/core';
import { Translate } from '@core/singletons/translate';

/** Names the field and the button inside of Ionic's search bar, which Ionic calls "search text" and "reset". */
@Directive({ selector: 'ion-searchbar' })
export class CoreSearchFieldNameDirective implements AfterViewInit {
    private readonly element: HTMLIonSearchbarElement = inject(ElementRef).nativeElement;

    async ngAfterViewInit(): Promise<void> {
        const field = await this.element.getInputElement();
        field.setAttribute('aria-label', this.element.ariaLabel ?? this.element.placeholder);
        this.element
            .querySelector('.searchbar-clear-button')
            ?.setAttribute('aria-label', Translate.instant('core.clearsearch'));
    }
}
