import { Directive, ElementRef, inject, Input, type OnChanges } from '@angular/core';
import { CoreIcons } from '@core/singletons/icons';

const LIBRARIES: Record<string, string> = { fas: 'solid', far: 'regular', fab: 'brands' };

/** Shows the app's own icons by their names: "fas-bell", "far-calendar", "fab-android". */
@Directive({
    // eslint-disable-next-line @angular-eslint/directive-selector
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
        const [, library, icon] = /^(fa[srb])-(.+)$/.exec(this.name ?? '') ?? [];

        // The element forgets an old picture only when it gets another one.
        this.element.src = icon ? CoreIcons.getIconSrc('font-awesome', LIBRARIES[library], icon) : undefined;
        this.element.name = icon ? undefined : (this.name ?? undefined);
    }
}
