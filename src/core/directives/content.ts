import { Directive, ElementRef, inject, type OnInit } from '@angular/core';

/** Has every page tell where it is scrolled to; headers and footers fold away by that. */
@Directive({
    selector: 'ion-content',
})
export class CoreContentDirective implements OnInit {
    private readonly element: HTMLIonContentElement = inject(ElementRef).nativeElement;

    ngOnInit(): void {
        if (!this.element.classList.contains('disable-scroll-y')) {
            this.element.scrollEvents = true;
        }
    }
}
