import { Component, Input } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { FORM_PARTS } from '@core/components/parts';

/** A line to write in, wherever a template has it. */
@Component({
    selector: 'addon-mod-data-text-input',
    imports: [FORM_PARTS, FormsModule],
    // It is put into the page before it has its label, which Ionic's field takes only once.
    template: `
        @if (label) {
            <ion-input fill="outline" [attr.aria-label]="label" [placeholder]="label" [(ngModel)]="data.text" />
        }
    `,
})
export class AddonModDataTextInputComponent {
    @Input({ required: true }) label!: string;
    @Input({ required: true }) data!: { text: string };
}
