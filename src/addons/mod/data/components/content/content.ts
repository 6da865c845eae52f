/*
 * Draws the value of a field that needs components of its own. A `textarea` goes through the text
 * directive, with the course module as its context; for other types the files are listed, each by
 * the component for local or for remote files. Local ones are file entries on the device.
 */
import { Component, Input } from '@angular/core';
import { CoreFileComponent } from '@core/components/file/file';
import { CoreLocalFileComponent } from '@core/components/local-file/local-file';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import type { FileEntry } from '@core/native/file-system';
import type { FileItem, RemoteFileInfo } from '@core/services/file-helper';
import { CoreTextUtils } from '@core/services/utils/text';
import { valueIsFileEntry } from '@core/utils/values';
import { DATA_COMPONENT } from '../../component';
import type { DatabaseActivity, DatabaseEntryContent, DatabaseField } from '../../services/types';

/** The files of an entry, or a long text, whose markup stays in its own box. `getContentHtml` writes all other fields. */
@Component({
    selector: 'addon-mod-data-content',
    imports: [CoreFileComponent, CoreFormatTextDirective, CoreLocalFileComponent],
    template: `
        @if (field.type === 'textarea') {
            <core-format-text
                [text]="html"
                [component]="component"
                [componentId]="database.coursemodule"
                contextLevel="module"
                [contextInstanceId]="database.coursemodule"
                [courseId]="database.course"
            />
        } @else {
            @for (file of content.files; track $index) {
                @if (isLocal(file)) {
                    <core-local-file [file]="file" />
                } @else {
                    <core-file [file]="asRemote(file)" [component]="component" [componentId]="database.coursemodule" />
                }
            }
        }
    `,
})
export class AddonModDataContentComponent {
    @Input({ required: true }) field!: DatabaseField;
    @Input({ required: true }) database!: DatabaseActivity;
    @Input({ required: true }) content!: DatabaseEntryContent;

    protected readonly component = DATA_COMPONENT;

    protected get html(): string {
        // Puts the addresses of the entry's files in place of the placeholders in the text.
        // Missing content becomes an empty text. The cast changes nothing at run time, so this
        // relies on the files of a long text being remote ones.
        return CoreTextUtils.replacePluginfileUrls(this.content.content ?? '', this.content.files as RemoteFileInfo[]);
    }

    protected isLocal(file: FileItem): file is FileEntry {
        return valueIsFileEntry(file);
    }

    protected asRemote(file: FileItem): RemoteFileInfo {
        // Only a cast for the template, with no check. It holds because the template calls it just
        // for files that `isLocal` has turned down.
        return file as RemoteFileInfo;
    }
}
