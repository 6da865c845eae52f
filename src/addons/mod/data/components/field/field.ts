import { Component, Input, type OnInit } from '@angular/core';
import { FormControl, FormsModule } from '@angular/forms';
import { FORM_PARTS, BASIC_PARTS } from '@core/components/parts';
import { CoreFileComponent } from '@core/components/file/file';
import { CoreLocalFileComponent } from '@core/components/local-file/local-file';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreEditorRichTextEditorComponent } from '@core/features/editor/components/rich-text-editor/rich-text-editor';
import { CoreAttachmentsComponent } from '@core/features/fileuploader/components/attachments/attachments';
import type { FileEntry } from '@core/native/file-system';
import { CoreFile } from '@core/services/file';
import { CoreFileHelper, type FileItem, type RemoteFileInfo } from '@core/services/file-helper';
import { CoreGeolocation, CoreGeolocationError, CoreGeolocationErrorReason } from '@core/services/geolocation';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTextUtils } from '@core/services/utils/text';
import { valueIsFileEntry } from '@core/utils/values';
import { DATA_COMPONENT } from '../../component';
import type { FieldForm } from '../../classes/field-form';
import { FIELD_TYPES, getChosen, getOptions } from '../../services/field-types';
import type { DatabaseActivity, DatabaseEntryContent, DatabaseField } from '../../services/types';

/** Shows a field of an entry, or asks for it in a form or search. */
@Component({
    selector: 'addon-mod-data-field',
    imports: [
        BASIC_PARTS,
        CoreAttachmentsComponent,
        CoreEditorRichTextEditorComponent,
        CoreFileComponent,
        CoreFormatTextDirective,
        CoreLocalFileComponent,
        FORM_PARTS,
        FormsModule,
    ],
    templateUrl: './field.html',
    styleUrl: './field.scss',
    host: { '[class.deleted]': 'isDeleted' },
})
export class AddonModDataFieldComponent implements OnInit {
    @Input({ required: true }) mode!: 'edit' | 'search' | 'show';
    @Input({ required: true }) field!: DatabaseField;
    @Input({ required: true }) database!: DatabaseActivity;

    /** What an entry has. */
    @Input() content?: DatabaseEntryContent;

    /** Whether the entry goes from the site with the next connection. */
    @Input() isDeleted = false;

    /** What a form has. */
    @Input() form?: FieldForm;

    /** What is wrong with each field, by their names. */
    @Input() errors: Record<string, string> = {};

    /** Tells the forms of different entries apart. */
    @Input() draftId = '';

    protected readonly component = DATA_COMPONENT;
    protected readonly textControl = new FormControl<string | null>('');
    protected options: string[] = [];

    protected get files(): readonly FileItem[] {
        return this.content?.files ?? [];
    }

    /** What is chosen stands on lines of its own. */
    protected get chosen(): string[] {
        return this.content ? getChosen(this.content) : [];
    }

    protected get words(): string {
        return (this.content && FIELD_TYPES[this.field.type]?.describe?.(this.content)) ?? this.content?.content ?? '';
    }

    protected get html(): string {
        return CoreTextUtils.replacePluginfileUrls(this.content?.content ?? '', this.files as RemoteFileInfo[]);
    }

    /** Some fields show each link under the same words. */
    protected get linkText(): string {
        const { content, field } = this;
        const text = field.param1 === '1' ? field.param2 || content?.content1 : '';

        return text || (content?.content ?? '');
    }

    /** Sites accept addresses without their beginning. */
    protected get link(): string {
        const url = this.content?.content ?? '';

        return /^https?:/i.test(url) ? url : `https://${url.replace(/^[\w+.-]+:/, '')}`;
    }

    protected get linkHtml(): string {
        return `<a href="${CoreTextUtils.escapeHTML(this.link)}">${CoreTextUtils.escapeHTML(this.linkText)}</a>`;
    }

    ngOnInit(): void {
        this.options = getOptions(this.field);
        this.textControl.setValue(this.form?.text ?? '');
    }

    protected isLocal(file: FileItem): file is FileEntry {
        return valueIsFileEntry(file);
    }

    protected asRemote(file: FileItem): RemoteFileInfo {
        return file as RemoteFileInfo;
    }

    /** As markup, which fetches pictures with the user's rights and keeps them. */
    protected getPicture(file: FileItem): string {
        const url = this.isLocal(file)
            ? CoreFile.convertFileSrc(file.toURL())
            : CoreFileHelper.getFileUrl(this.asRemote(file));

        return `<img src="${CoreTextUtils.escapeHTML(url)}" alt="${CoreTextUtils.escapeHTML(this.content?.content1 ?? '')}">`;
    }

    protected toggle(option: string, isChosen: boolean): void {
        const { form } = this;

        if (form) {
            form.chosen = this.options.filter(one => (one === option ? isChosen : form.chosen.includes(one)));
        }
    }

    protected async readPosition(): Promise<void> {
        const modal = await CoreDomUtils.showModalLoading('addon.mod_data.gettinglocation', true);

        try {
            const { latitude, longitude } = await CoreGeolocation.getCoordinates();
            Object.assign(this.form!, { text: String(latitude), extra: String(longitude) });
        } catch (error) {
            const isDenied =
                error instanceof CoreGeolocationError && error.reason === CoreGeolocationErrorReason.PERMISSION_DENIED;

            void CoreDomUtils.showErrorModal(
                isDenied ? 'addon.mod_data.locationpermissiondenied' : 'addon.mod_data.locationnotenabled',
                true,
            );
        } finally {
            await modal.dismiss();
        }
    }
}
