import { type AfterContentInit, Directive, ElementRef, inject } from '@angular/core';

let labels = 0;

/**
 * Older templates write the name of a field beside it, into the same item. The screen kit doesn't join the two any more: for
 * screen readers the field would have no name.
 */
@Directive({ selector: 'ion-checkbox, ion-input, ion-radio, ion-range, ion-select, ion-textarea, ion-toggle' })
export class CoreItemLabelDirective implements AfterContentInit {
    private readonly field = inject<ElementRef<HTMLElement & { label?: string }>>(ElementRef).nativeElement;

    /** The label has its text now, and the field isn't drawn yet. */
    ngAfterContentInit(): void {
        const { field } = this;
        const label = field.closest('ion-item')?.querySelector('ion-label');
        if (!label || label.contains(field) || hasName(field)) {
            return;
        }

        if (field.matches('ion-input, ion-textarea')) {
            label.id ||= `core-item-label-${++labels}`;
            field.setAttribute('aria-labelledby', label.id);
        } else {
            // These hide what they are made of, where no id leads out.
            field.setAttribute('aria-label', getText(label));
        }
    }
}

function hasName(field: HTMLElement & { label?: string }): boolean {
    return (
        !!field.label ||
        !!field.querySelector('[slot="label"]') ||
        field.matches('[aria-label], [aria-labelledby]') ||
        (field.matches('ion-checkbox, ion-radio, ion-toggle') && !!getText(field))
    );
}

/** The screen kit's elements hide their own text from `textContent`. */
function getText(element: HTMLElement): string {
    const range = document.createRange();
    range.selectNodeContents(element);

    return range.toString().trim();
}
