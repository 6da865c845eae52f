import { Directive, ElementRef, inject, Input, type OnChanges } from '@angular/core';
import { CoreIcons } from '@core/singletons/icons';

/** Shows icons by their names: "fas-bell", "far-calendar" and "fab-android", the app's own "orvela-…", and Ionic's, such as "sync". */
@Directive({
    selector: 'ion-icon[name]',
})
export class CoreFaIconDirective implements OnChanges {
    @Input() name?: string | null;

    private readonly element: HTMLIonIconElement = inject(ElementRef).nativeElement;

    constructor() {
        // Otherwise the element looks for the icon among its own as soon as it is in the page.
        this.element.removeAttribute('name');
    }

    ngOnChanges(): void {
        const { name } = this;
        const fontIcon = CoreIcons.getFontIconSrc(name ?? '');

        if (fontIcon) {
            this.element.src = fontIcon;
        } else if (name?.startsWith('orvela-')) {
            this.element.src = CoreIcons.getIconSrc('orvela', 'orvela', name.substring('orvela-'.length));
        } else {
            this.element.src = name ? `svg/${name}.svg` : undefined;
        }
    }
}
