import { type AfterContentInit, Directive, ElementRef, inject } from '@angular/core';

/** Screen readers find these themselves, not what they are made of. */
const FIELDS_WITH_ROLE = 'ion-checkbox, ion-radio, ion-toggle';

let labels = 0;

/**
 * Older templates write the name of a field beside it, into the same item. Ionic doesn't join the two any more: for
 * screen readers the field would have no name.
 */
@Directive({ selector: 'ion-checkbox, ion-input, ion-radio, ion-range, ion-select, ion-textarea, ion-toggle' })
export class CoreItemLabelDirective implements AfterContentInit {
    private readonly field = inject<ElementRef<HTMLElement & { label?: string }>>(ElementRef).nativeElement;

    /** The label has its text now. */
    ngAfterContentInit(): void {
        const { field } = this;
        const label = field.closest('ion-item')?.querySelector('ion-label');
        if (!label || label.contains(field) || hasName(field)) {
            return;
        }

        if (field.matches('ion-input, ion-textarea')) {
            label.id ||= `core-item-label-${++labels}`;
            getNamed(field).setAttribute('aria-labelledby', label.id);
        } else {
            // These hide what they are made of, where no id leads out.
            const named = getNamed(field);
            named.removeAttribute('aria-labelledby');
            named.setAttribute('aria-label', getText(label));
        }
    }
}

/** What the name is for. Most fields hand it on when they are drawn for the first time, which on slow devices they are already. */
function getNamed(field: HTMLElement): Element {
    const control = (field.shadowRoot ?? field).querySelector('input, textarea, button, [role="slider"]');

    return control && !field.matches(FIELDS_WITH_ROLE) ? control : field;
}

function hasName(field: HTMLElement & { label?: string }): boolean {
    return (
        !!field.label ||
        !!field.querySelector('[slot="label"]') ||
        field.matches('[aria-label], [aria-labelledby]') ||
        (field.matches(FIELDS_WITH_ROLE) && !!getText(field))
    );
}

/** Ionic's elements hide their own text from `textContent`. */
function getText(element: HTMLElement): string {
    const range = document.createRange();
    range.selectNodeContents(element);

    return range.toString().trim();
}
