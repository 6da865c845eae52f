/*
 * Edits the value of one field in a `FieldForm` that the parent owns: `toggle`, `useDate` and
 * `readPosition` write into that object directly, so the parent sees changes without an event. On
 * start the component derives its own state from the form, then resolves the options and the
 * label, which may take a moment.
 */
import { Component, Input, type OnInit } from '@angular/core';
import { FormControl, FormsModule } from '@angular/forms';
import { FORM_PARTS, BASIC_PARTS } from '@core/components/parts';
import { CoreMarkRequiredComponent } from '@core/components/mark-required/mark-required';
import { CoreEditorRichTextEditorComponent } from '@core/features/editor/components/rich-text-editor/rich-text-editor';
import { CoreAttachmentsComponent } from '@core/features/fileuploader/components/attachments/attachments';
import { CoreGeolocation, CoreGeolocationError, CoreGeolocationErrorReason } from '@core/services/geolocation';
import { CoreDomUtils } from '@core/services/utils/dom';
import { getPlainName } from '@core/services/utils/text/plain-name';
import { CoreTimeUtils } from '@core/services/utils/time';
import { dayjs } from '@core/utils/dates';
import { DATA_COMPONENT } from '../../component';
import type { FieldForm } from '../../classes/field-form';
import { getOptions, hasLanguages } from '../../services/field-types';
import type { DatabaseActivity, DatabaseField } from '../../services/types';

/** Asks for a field of an entry, in a form or search. */
@Component({
    selector: 'addon-mod-data-field',
    imports: [
        BASIC_PARTS,
        CoreAttachmentsComponent,
        CoreEditorRichTextEditorComponent,
        CoreMarkRequiredComponent,
        FORM_PARTS,
        FormsModule,
    ],
    templateUrl: './field.html',
    styleUrl: './field.scss',
})
export class AddonModDataFieldComponent implements OnInit {
    @Input({ required: true }) mode!: 'edit' | 'search';
    @Input({ required: true }) field!: DatabaseField;
    @Input({ required: true }) database!: DatabaseActivity;

    /** What a form has. */
    @Input() form?: FieldForm;

    /** What is wrong with each field, by their names. */
    @Input() errors: Record<string, string> = {};

    /** Tells the forms of different entries apart. */
    @Input() draftId = '';

    protected readonly component = DATA_COMPONENT;
    protected readonly textControl = new FormControl<string | null>('');
    protected options: { value: string; label: string }[] = [];

    /** The field's name in plain words. Controls take it only once. */
    protected label?: string;

    /** In a search: whether the date counts. */
    protected usesDate = false;

    async ngOnInit(): Promise<void> {
        // The form has no flag for this: a date counts exactly when its text isn't empty, which
        // `useDate` keeps true.
        this.usesDate = !!this.form?.text;
        this.textControl.setValue(this.form?.text ?? '');
        // Only the label is turned into plain words. The value stays as the field defines it,
        // since `toggle` compares it with what the form has. The order of the options is kept,
        // whichever name is ready first.
        this.options = await Promise.all(
            getOptions(this.field).map(async value => ({
                value,
                label: hasLanguages(value) ? await getPlainName(value) : value,
            })),
        );
        this.label = await getPlainName(this.field.name);
    }

    protected get isRequired(): boolean {
        // A search may leave out any field, even one that an entry must have.
        return this.mode === 'edit' && !!this.field.required;
    }

    protected toggle(option: string, isChosen: boolean): void {
        const { form } = this;

        if (form) {
            // Rebuilds the list in the order of the options, not of the clicks: with A, B, C on
            // offer and C chosen, ticking A gives A, C. A chosen value that is no longer among the
            // options drops out.
            form.chosen = this.options
                .map(({ value }) => value)
                .filter(value => (value === option ? isChosen : form.chosen.includes(value)));
        }
    }

    protected useDate(isUsed: boolean): void {
        this.usesDate = isUsed;
        // Starts with today when switched on; switching off empties the text, so the earlier date
        // is lost. Needs a form.
        this.form!.text = isUsed ? dayjs(CoreTimeUtils.now()).format('YYYY-MM-DD') : '';
    }

    protected async readPosition(): Promise<void> {
        const modal = await CoreDomUtils.showModalLoading('addon.mod_data.gettinglocation', true);

        try {
            const { latitude, longitude } = await CoreGeolocation.getCoordinates();
            // Latitude goes to `text` and longitude to `extra`. Both are set together once the
            // position is there, so a failure leaves the earlier values.
            Object.assign(this.form!, { text: String(latitude), extra: String(longitude) });
        } catch (error) {
            // Only a denied permission gets its own message; other errors all tell the user that
            // location isn't enabled.
            const isDenied =
                error instanceof CoreGeolocationError && error.reason === CoreGeolocationErrorReason.PERMISSION_DENIED;

            void CoreDomUtils.showErrorModal(
                isDenied ? 'addon.mod_data.locationpermissiondenied' : 'addon.mod_data.locationnotenabled',
                true,
            );
        } finally {
            // Runs after success and failure alike, as the loading box would otherwise stay on the
            // screen.
            await modal.dismiss();
        }
    }
}
