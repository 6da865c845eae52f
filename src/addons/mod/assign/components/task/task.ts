/*
 * Shows the text and files that go with an assignment, each only when there is something to show.
 * The parent passes in the assignment, the text and the files, and whenever an input changes the
 * text is rebuilt with the addresses of those files. The template reads only that rebuilt text,
 * not the raw input.
 */
import { Component, Input, type OnChanges } from '@angular/core';
import { CoreFileComponent } from '@core/components/file/file';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import type { RemoteFileInfo } from '@core/services/file-helper';
import { CoreTextUtils } from '@core/services/utils/text';
import { ASSIGN_COMPONENT } from '../../component';
import type { AssignRecord } from '../../services/types';

/** What there is to do, beside the description: instructions, and files to work with. */
@Component({
    selector: 'addon-mod-assign-task',
    imports: [CoreFileComponent, CoreFormatTextDirective],
    template: `
        @if (shownText) {
            <core-format-text
                [text]="shownText"
                [component]="component"
                [componentId]="assign.cmid"
                contextLevel="module"
                [contextInstanceId]="assign.cmid"
                [courseId]="assign.course"
            />
        }
        @if (files.length) {
            <div class="core-card">
                @for (file of files; track file.fileurl) {
                    <core-file [file]="file" [component]="component" [componentId]="assign.cmid" />
                }
            </div>
        }
    `,
    styles: `
        :host {
            display: grid;
            gap: var(--core-space-1);
        }

        .core-card {
            margin: 0;
        }
    `,
})
export class AddonModAssignTaskComponent implements OnChanges {
    @Input({ required: true }) assign!: AssignRecord;
    @Input() text?: string;
    /**
     * The empty list lets the template read the length and loop even when the parent passes no
     * files.
     */
    @Input() files: RemoteFileInfo[] = [];

    protected readonly component = ASSIGN_COMPONENT;
    protected shownText = '';

    ngOnChanges(): void {
        // Text and files are read together, so a change to either one refreshes the addresses.
        // Missing or empty text gives '', which keeps the text block out of the page.
        this.shownText = this.text ? CoreTextUtils.replacePluginfileUrls(this.text, this.files) : '';
    }
}
