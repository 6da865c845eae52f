/*
 * Shows the files of one feedback plug-in under the plug-in's name, each tied to the assignment's
 * course module. The list is filled once at the start, and while it is empty the template draws
 * nothing, not even the heading. Files of the type editpdf are marked to be downloaded always.
 */
import { Component, type OnInit } from '@angular/core';
import { CoreFileComponent } from '@core/components/file/file';
import type { RemoteFileInfo } from '@core/services/file-helper';
import { AddonModAssignFeedbackPluginBaseComponent } from '../../classes/feedback-plugin-component';
import { ASSIGN_COMPONENT } from '../../component';
import { AddonModAssign } from '../../services/assign';

/** Files that a teacher gives back: the student's own with notes in it, or others. */
@Component({
    selector: 'addon-mod-assign-feedback-file',
    imports: [CoreFileComponent],
    template: `
        @if (files.length) {
            <h3>{{ plugin.name }}</h3>
            <div class="core-assign-files">
                @for (file of files; track $index) {
                    <core-file
                        [file]="file"
                        [component]="component"
                        [componentId]="assign.cmid"
                        [alwaysDownload]="plugin.type === 'editpdf'"
                    />
                }
            </div>
        }
    `,
    styleUrl: '../../submission/plugins.scss',
})
export class AddonModAssignFeedbackFileComponent extends AddonModAssignFeedbackPluginBaseComponent implements OnInit {
    protected readonly component = ASSIGN_COMPONENT;
    protected files: RemoteFileInfo[] = [];

    ngOnInit(): void {
        // Angular sets inputs before this hook, not before the constructor. A plug-in record that
        // is exchanged later doesn't refill the list.
        this.files = AddonModAssign.getSubmissionPluginAttachments(this.plugin);
    }
}
