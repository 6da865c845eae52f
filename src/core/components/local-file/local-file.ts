/*
 * Shows one file and lets the user open, rename or delete it. A new `file` input fills the name,
 * icon and path at once and the size and time later, when the metadata has been read. Renaming and
 * deleting work on that stored path rather than on the entry, so it has to be renewed whenever the
 * entry changes. Both emit their event only after the work on disk succeeded, except where the
 * page does the deleting itself; failures end in an error dialog.
 */
import {
    Component,
    ElementRef,
    EventEmitter,
    Input,
    type OnChanges,
    Output,
    type SimpleChanges,
    ViewChild,
} from '@angular/core';
import { FormsModule } from '@angular/forms';
import { BASIC_PARTS, FORM_PARTS } from '@core/components/parts';
import { CoreAutoFocusDirective } from '@core/directives/auto-focus';
import type { FileEntry } from '@core/native/file-system';
import { CoreFile } from '@core/services/file';
import { CoreFileHelper } from '@core/services/file-helper';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreMimetypeUtils } from '@core/services/utils/mimetype';
import { CoreTextUtils } from '@core/services/utils/text';
import { CoreTimeUtils } from '@core/services/utils/time';
import { CoreUtils } from '@core/services/utils/utils';
import { CoreForms } from '@core/singletons/forms';
import { CorePath } from '@core/singletons/path';
import { ignoreErrors } from '@core/utils/promises';
import { isTrueOrOne } from '@core/utils/values';
import { getOpenWithButton, type OpenWithButton } from '../file/open-with';

/** The row of a file of the device: opens, renames and deletes it. */
@Component({
    selector: 'core-local-file',
    imports: [BASIC_PARTS, CoreAutoFocusDirective, FORM_PARTS, FormsModule],
    templateUrl: './local-file.html',
    styleUrl: '../file/file-row.scss',
})
export class CoreLocalFileComponent implements OnChanges {
    /** Lists give a row another one when their files change. */
    @Input() file?: FileEntry;

    /** Offers to rename and to delete it. */
    @Input({ transform: isTrueOrOne }) manage = false;

    /** Leaves the file where it is when the user deletes it: `onDelete` has the page do that. */
    @Input({ transform: isTrueOrOne }) keepDeleted = false;

    /** Leaves clicks to the page, as far as it listens to `onClick`. */
    @Input({ transform: isTrueOrOne }) overrideClick = false;

    /** The user has deleted it. */
    @Output() readonly onDelete = new EventEmitter<void>();
    @Output() readonly onRename = new EventEmitter<{ file: FileEntry }>();
    @Output() readonly onClick = new EventEmitter<void>();

    @ViewChild('nameForm') protected formElement?: ElementRef<HTMLElement>;

    protected fileName = '';
    protected fileIcon = '';
    protected size = '';
    protected timemodified = '';
    protected editMode = false;
    protected newFileName = '';
    protected readonly openWithButton: OpenWithButton | undefined = getOpenWithButton();

    /**
     * Where the file is as `CoreFile` takes it. Moving and deleting both start from here, so a
     * stale value would hit the wrong file.
     */
    private relativePath = '';

    /**
     * Changes of the other inputs end at the first check, as they don't affect what is read from
     * the file.
     */
    async ngOnChanges({ file: change }: SimpleChanges): Promise<void> {
        const { file } = this;
        if (!change || !file) {
            return;
        }

        this.loadFileBasicData(file);

        const metadata = await ignoreErrors(CoreFile.getMetadata(file));
        // The row may have been given another file while the metadata was being read. A late
        // answer for the old one is dropped, or it would overwrite the size and time of the new
        // one.
        if (metadata && file === this.file) {
            // An empty file has size 0 and still gets a text; only a negative size leaves it
            // blank.
            this.size = metadata.size >= 0 ? CoreTextUtils.bytesToSize(metadata.size, 2) : '';
            this.timemodified = CoreTimeUtils.userDate(
                metadata.modificationTime.getTime(),
                'core.strftimedatetimeshort',
            );
        }
    }

    /** @param isOpenButton Whether to open it the way that isn't the default. */
    async openFile(event: Event, isOpenButton = false): Promise<void> {
        const { file } = this;
        // While the name is being edited, a click on the row must not open the file. The event is
        // then left alone as well, since this comes before `preventDefault`.
        if (this.editMode || !file) {
            return;
        }

        event.preventDefault();
        event.stopPropagation();

        // All three must hold: with `overrideClick` set but nobody listening, the file opens as
        // usual, and the button for the other way of opening never goes to the page.
        if (!isOpenButton && this.overrideClick && this.onClick.observed) {
            this.onClick.emit();

            return;
        }

        try {
            // If this question rejects, the `catch` below takes over and the file isn't opened.
            if (!CoreFileHelper.isOpenableInApp(file)) {
                await CoreFileHelper.showConfirmOpenUnsupportedFile(false, file);
            }

            await CoreUtils.openFile(file.toURL(), isOpenButton ? this.openWithButton?.options : {});
        } catch (error) {
            void CoreDomUtils.showErrorModal(error);
        }
    }

    activateEdit(event: Event): void {
        event.preventDefault();
        event.stopPropagation();

        this.editMode = true;
        // Editing begins with the full name, extension included, because `changeName` takes what
        // it gets as the whole new name.
        this.newFileName = this.fileName;
    }

    /** Takes the whole name, with its extension. */
    async changeName(newName: string, event?: Event): Promise<void> {
        const { file } = this;
        if (!file) {
            return;
        }

        event?.preventDefault();
        event?.stopPropagation();

        // Has to come before the search for a file of the same name, which would find this very
        // file and report it as taken.
        if (newName === file.name) {
            this.editMode = false;
            CoreForms.triggerFormCancelledEvent(this.formElement, CoreSites.getCurrentSiteId());

            return;
        }
        // Anything else would name another folder.
        if (!newName.trim() || /^\.{1,2}$|[/\\]/.test(newName)) {
            // For example, `..` matches the first half of the pattern and `a/b.txt` the second,
            // while `...` or `.hidden` pass. The form stays open, so the user can correct the
            // name.
            void CoreDomUtils.showErrorModal('core.errorinvalidfilename', true);

            return;
        }

        const modal = await CoreDomUtils.showModalLoading();
        try {
            // Keeps the file in its folder: `drafts/a.txt` renamed to `b.txt` gives the directory
            // `drafts` and the new path `drafts/b.txt`.
            const { directory } = CoreFile.getFileAndDirectoryFromPath(this.relativePath);
            const newPath = CorePath.concatenatePaths(directory, newName);

            // A file that isn't there makes `getFile` reject, so an ignored error is the good case
            // here: the name is free.
            if (await ignoreErrors(CoreFile.getFile(newPath))) {
                void CoreDomUtils.showErrorModal('core.errorfileexistssamename', true);

                // The `finally` below still runs on this way out and takes the loading dialog
                // away.
                return;
            }

            const renamed = await CoreFile.moveFile(this.relativePath, newPath);

            CoreForms.triggerFormSubmittedEvent(this.formElement, false, CoreSites.getCurrentSiteId());
            this.editMode = false;
            // Setting the input from inside doesn't trigger `ngOnChanges`, so the name, icon and
            // path are renewed by hand. Size and time stay as they were read before. Without the
            // new path, a second rename or a deletion would look for the old file.
            this.file = renamed as FileEntry;
            this.loadFileBasicData(this.file);
            // Comes last, so that a listener finds the row already in step with the new file.
            this.onRename.emit({ file: this.file });
        } catch (error) {
            void CoreDomUtils.showErrorModalDefault(error, 'core.errorrenamefile', true);
        } finally {
            await modal.dismiss();
        }
    }

    async deleteFile(event: Event): Promise<void> {
        event.preventDefault();
        event.stopPropagation();

        // Stays undefined until the user has agreed and there is something to wait for; the
        // `finally` then has nothing to dismiss.
        let modal: Awaited<ReturnType<typeof CoreDomUtils.showModalLoading>> | undefined;
        try {
            // The only gate before the deletion: it must reject when the user cancels, as nothing
            // further down asks again.
            await CoreDomUtils.showDeleteConfirm('core.confirmdeletefile');
            if (this.keepDeleted) {
                this.onDelete.emit();

                return;
            }

            modal = await CoreDomUtils.showModalLoading('core.deleting', true);
            // Awaited before the event, so the page doesn't drop a row whose file could not be
            // removed.
            await CoreFile.removeFile(this.relativePath);
            this.onDelete.emit();
        } catch (error) {
            void CoreDomUtils.showErrorModalDefault(error, 'core.errordeletefile', true);
        } finally {
            await modal?.dismiss();
        }
    }

    private loadFileBasicData(file: FileEntry): void {
        const url = file.toURL();
        const path = CoreFile.removeBasePath(url);

        this.fileName = file.name;
        this.fileIcon = CoreMimetypeUtils.getFileIcon(file.name);
        // When removing the base path leaves nothing, or gives back the URL unchanged, the URL
        // isn't below that base, and the entry's own full path is used.
        this.relativePath = path && path !== url ? path : file.fullPath;
    }
}
