/*
 * Shows the files of one submission, for reading or for editing, and leaves finding them to the
 * file handler. On init it starts a single load and keeps its promise; `ready` waits for that
 * promise, so whoever needs the files can hold back until they are there. `edit` goes along to the
 * handler and decides whether a refused submission counts as a starting point too.
 */
import { Component, type OnInit } from '@angular/core';
import { CoreFileComponent } from '@core/components/file/file';
import { CoreLocalFileComponent } from '@core/components/local-file/local-file';
import { BASIC_PARTS } from '@core/components/parts';
import { CoreAttachmentsComponent } from '@core/features/fileuploader/components/attachments/attachments';
import type { FileEntry } from '@core/native/file-system';
import type { FileItem } from '@core/services/file-helper';
import { valueIsFileEntry } from '@core/utils/values';
import { AddonModAssignSubmissionPluginBaseComponent } from '../../classes/submission-plugin-component';
import { ASSIGN_COMPONENT } from '../../component';
import { AddonModAssignSubmissionFileHandler, FILES_FIELD } from './handler';

/** Tells forms apart that are open at the same time, such as in two tabs of the menu. */
let lastForm = 0;

/** The files of a submission. What waits to be sent takes the place of what the site has. */
@Component({
    selector: 'addon-mod-assign-submission-file',
    imports: [BASIC_PARTS, CoreAttachmentsComponent, CoreFileComponent, CoreLocalFileComponent],
    templateUrl: './file.html',
    styleUrl: '../plugins.scss',
})
export class AddonModAssignSubmissionFileComponent
    extends AddonModAssignSubmissionPluginBaseComponent
    implements OnInit
{
    protected readonly component = ASSIGN_COMPONENT;
    protected readonly field = FILES_FIELD;
    /**
     * Taken once per component, so two open forms never share a number: the first gets 1, the
     * second 2.
     */
    protected readonly sessionId = ++lastForm;
    protected files: readonly FileItem[] = [];
    protected isWaiting = false;
    protected loaded = false;

    private loading?: Promise<void>;

    ngOnInit(): void {
        this.loading = this.load();
    }

    /**
     * A failed load rejects here too. Before `ngOnInit` there is no promise yet, and this resolves
     * at once with nothing loaded.
     */
    override async ready(): Promise<void> {
        await this.loading;
    }

    protected isLocal(file: FileItem): file is FileEntry {
        return valueIsFileEntry(file);
    }

    private async load(): Promise<void> {
        const { assign, submission, plugin } = this;
        const { files, isWaiting } = await AddonModAssignSubmissionFileHandler.getStartingFiles(
            assign,
            submission,
            plugin,
            this.edit,
        );

        // Set together after the wait, so `loaded` never turns true while the list is still the
        // empty one from the start.
        this.files = files;
        this.isWaiting = isWaiting;
        this.loaded = true;
    }
}
