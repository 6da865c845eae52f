/*
 * Adds an icon behind the label's text and, once the view is there, sets `required` on the field
 * that the label belongs to. The field is looked up from the label outwards, so the label must sit
 * inside it or be tied to it.
 */
import { type AfterViewInit, Component, ElementRef, Input, booleanAttribute, inject } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { BASIC_PARTS } from '@core/components/parts';

/** Marks the label of a field that must be filled in, and says so in the field itself, for screen readers. */
@Component({
    selector: '[core-mark-required]',
    imports: [BASIC_PARTS],
    template: `
        <ng-content />
        @if (coreMarkRequired) {
            <ion-icon
                name="fas-circle-exclamation"
                color="danger"
                class="core-input-required-asterisk"
                role="img"
                [attr.aria-label]="requiredLabel"
            />
        }
    `,
    styles: `
        ion-icon {
            margin-inline-start: var(--core-space-half);
            font-size: 0.75em;
            vertical-align: middle;
        }
    `,
})
export class CoreMarkRequiredComponent implements AfterViewInit {
    /**
     * The bare attribute passes an empty string, which `booleanAttribute` turns into true; binding
     * false keeps the label but drops the icon.
     */
    @Input({ alias: 'core-mark-required', transform: booleanAttribute }) coreMarkRequired = true;

    protected readonly requiredLabel: string = inject(TranslateService).instant('core.required');
    private readonly element: HTMLElement = inject(ElementRef).nativeElement;

    ngAfterViewInit(): void {
        const { element, coreMarkRequired } = this;
        // An Ionic field around the label wins. Otherwise the browser's own link from a `label` to
        // its control is used, which gives null when the label has none.
        const field =
            element.closest('ion-checkbox, ion-input, ion-select, ion-textarea') ?? element.closest('label')?.control;

        if (field) {
            // Set as a property, which suits Ionic elements and native controls alike. False is
            // written too, so the field agrees with the label in both cases.
            Object.assign(field, { required: coreMarkRequired });
        }
    }
}
