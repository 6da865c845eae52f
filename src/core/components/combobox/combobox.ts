/*
 * Lets a single value be chosen from an Ionic select or from a modal the caller supplies, and
 * works as a form control as well as through `selection` and `onChange`. openSelect() picks the
 * way by `interface`; a modal's result goes on to onValueChanged(), which tells the output and the
 * form. The form's own writes come in through writeValue() and are not reported back.
 */
import {
    booleanAttribute,
    Component,
    EventEmitter,
    forwardRef,
    inject,
    Input,
    type OnChanges,
    Output,
    ViewChild,
} from '@angular/core';
import { type ControlValueAccessor, FormsModule, NG_VALUE_ACCESSOR } from '@angular/forms';
import { IonSelect } from '@ionic/angular/ion-select';
import { TranslateService } from '@ngx-translate/core';
import { BASIC_PARTS, FORM_PARTS } from '@core/components/parts';
import { CoreDomUtils, type ModalOptions } from '@core/services/utils/dom';

/**
 * Lets the user choose one thing, from a menu or in a modal of the caller's.
 *
 *     <core-combobox [(ngModel)]="sort"><ion-select-option value="name">…</ion-select-option></core-combobox>
 */
@Component({
    selector: 'core-combobox',
    imports: [BASIC_PARTS, FORM_PARTS, FormsModule],
    templateUrl: './combobox.html',
    styleUrl: './combobox.scss',
    providers: [{ provide: NG_VALUE_ACCESSOR, multi: true, useExisting: forwardRef(() => CoreComboboxComponent) }],
})
export class CoreComboboxComponent implements ControlValueAccessor, OnChanges {
    /** "modal" opens the caller's modal. */
    @Input() interface: 'popover' | 'modal' = 'popover';
    /**
     * The default needs the injector, which is available here because field initializers run
     * during construction.
     */
    @Input() label: string = inject(TranslateService).instant('core.show');
    @Input({ transform: booleanAttribute }) disabled = false;
    @Input() selection: unknown = '';
    @Input() listboxId = '';
    @Input() modalOptions?: ModalOptions;
    @Output() readonly onChange = new EventEmitter<unknown>();

    @ViewChild(IonSelect) protected select?: IonSelect;

    /** A menu as narrow as the button would cut off the longer choices. */
    protected readonly menuOptions = {
        size: 'auto',
        alignment: 'start',
        htmlAttributes: { role: 'dialog', 'aria-label': this.label },
    };
    protected expanded = false;
    protected touched = false;
    private formOnChange?: (value: unknown) => void;
    private formOnTouched?: () => void;

    /**
     * `menuOptions` was built before the inputs were set and holds the default label, so the given
     * one is copied in here.
     */
    ngOnChanges(): void {
        this.menuOptions.htmlAttributes['aria-label'] = this.label;
    }

    writeValue(selection: unknown): void {
        this.selection = selection;
    }

    registerOnChange(onChange: (value: unknown) => void): void {
        this.formOnChange = onChange;
    }

    registerOnTouched(onTouched: () => void): void {
        this.formOnTouched = onTouched;
    }

    setDisabledState(disabled: boolean): void {
        this.disabled = disabled;
    }

    /**
     * Marks the control as touched first, then tells the listeners. Without a form nothing is
     * registered and just the output emits.
     */
    onValueChanged(selection: unknown): void {
        this.touch();
        this.onChange.emit(selection);
        this.formOnChange?.(selection);
    }

    async openSelect(event?: Event): Promise<void> {
        this.touch();

        if (this.interface !== 'modal') {
            await this.select?.open(event as UIEvent);

            return;
        }
        // While a modal is open, further taps are dropped, so a double click opens one.
        if (this.expanded || !this.modalOptions) {
            return;
        }

        this.expanded = true;
        if (this.listboxId) {
            // Written into the caller's own options object, which keeps the id afterwards. It
            // gives the modal element a known id.
            this.modalOptions.id = this.listboxId;
        }

        // finally() also runs when opening fails, so the button can be used again; the failure
        // itself still goes to the caller.
        const data = await CoreDomUtils.openModal(this.modalOptions).finally(() => (this.expanded = false));

        // Closing without a result gives undefined and changes nothing. Other falsy results, such
        // as 0 or '', are dropped likewise, so a modal has to return something truthy: 2 is
        // reported, 0 is not.
        if (data) {
            this.onValueChanged(data);
        }
    }

    /**
     * Tells the form once, at the first opening or change; later calls return early.
     */
    protected touch(): void {
        if (this.touched) {
            return;
        }

        this.touched = true;
        this.formOnTouched?.();
    }
}
