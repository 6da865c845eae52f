/*
 * Lists the shared files of one account and lets the user move through its folders. `siteId` and
 * `path` decide what is shown: moving sets the path, tells the parent and loads the files again.
 * Loads can overlap, so a result is taken only if both values are still the same.
 */
import { booleanAttribute, Component, EventEmitter, Input, type OnDestroy, type OnInit, Output } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { CoreLocalFileComponent } from '@core/components/local-file/local-file';
import { FORM_PARTS, LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import type { FileEntry, FileSystemEntry } from '@core/native/file-system';
import { CoreSites } from '@core/services/sites';
import type { SiteSummary } from '@core/services/sites/types';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { CorePath } from '@core/singletons/path';
import { CoreSharedFiles } from '../../services/sharedfiles';

/** What other apps have shared with an account, folder by folder. */
@Component({
    selector: 'core-shared-files-list',
    imports: [
        CoreEmptyBoxComponent,
        CoreLoadingComponent,
        CoreLocalFileComponent,
        FORM_PARTS,
        FormsModule,
        LIST_PARTS,
        PAGE_PARTS,
    ],
    templateUrl: './list.html',
})
export class CoreSharedFilesListComponent implements OnInit, OnDestroy {
    /** The current account unless given. */
    @Input() siteId?: string;
    @Input() mimetypes?: readonly string[];

    /** Offers to rename and to delete files. */
    @Input({ transform: booleanAttribute }) manage = false;

    /** A tap on a file picks it. */
    @Input({ transform: booleanAttribute }) pick = false;
    /**
     * The folder being shown. It starts with the parent's value and then follows the user, so the
     * parent learns of changes through `onPathChanged`.
     */
    @Input() path = '';
    @Input({ transform: booleanAttribute }) showSitePicker = false;

    @Output() readonly onPathChanged = new EventEmitter<string>();
    @Output() readonly onFilePicked = new EventEmitter<FileEntry>();

    protected sites: SiteSummary[] = [];
    protected files: FileSystemEntry[] = [];
    /**
     * Set by the first result that is taken and not reset later, so the old entries stay until
     * those of the next folder arrive.
     */
    protected filesLoaded = false;

    private observer?: ListenerHandle;

    async ngOnInit(): Promise<void> {
        this.siteId ||= CoreSites.getCurrentSiteId();
        // Registered before the first `await`, so that a file shared during loading isn't missed.
        // Events for other accounts are ignored.
        this.observer = CoreEvents.on(CoreEvents.FILE_SHARED, ({ siteId }) => {
            if (siteId === this.siteId) {
                void this.loadFiles();
            }
        });

        if (this.showSitePicker) {
            this.sites = await CoreSites.getSites();
        }
        await this.loadFiles();
    }

    ngOnDestroy(): void {
        this.observer?.off();
    }

    async refreshFiles(refresher?: HTMLIonRefresherElement): Promise<void> {
        await this.loadFiles();
        void refresher?.complete();
    }

    protected async changeSite(siteId: string): Promise<void> {
        this.siteId = siteId;
        // Starts anew, because the folder that was open belongs to the previous account.
        await this.openPath('');
    }

    protected openFolder({ name }: FileSystemEntry): Promise<void> {
        return this.openPath(CorePath.concatenatePaths(this.path, name));
    }

    protected goUp(): Promise<void> {
        // Drops the last part: "a/b/c" becomes "a/b", and "a" becomes the empty path.
        return this.openPath(this.path.split('/').slice(0, -1).join('/'));
    }

    protected remove(file: FileSystemEntry): void {
        // Compares the objects themselves, so it needs the very entry from the list. The files
        // aren't read again.
        this.files = this.files.filter(other => other !== file);
    }

    protected isFile(entry: FileSystemEntry): entry is FileEntry {
        return entry.isFile;
    }

    private async openPath(path: string): Promise<void> {
        this.path = path;
        this.onPathChanged.emit(path);
        await this.loadFiles();
    }

    private async loadFiles(): Promise<void> {
        // Keeps what was asked for. If the user opens "a" and then "a/b" before "a" has loaded,
        // the late answer for "a" no longer matches `this.path` and is dropped.
        const { path, siteId } = this;
        const files = await CoreSharedFiles.getSiteSharedFiles(siteId, path, this.mimetypes);

        if (path === this.path && siteId === this.siteId) {
            this.files = files;
            this.filesLoaded = true;
        }
    }
}
