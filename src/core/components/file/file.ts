/*
 * Shows one file and keeps its buttons in step with the copy on the device. When the file changes,
 * the row works out its texts, asks the file pool for the state and listens to the event of that
 * address. Each event makes it ask again, so several rows of one file agree, whichever of them
 * started the download. The lookups are asynchronous, so their results are dropped when the row
 * has got another file meanwhile. Opening and downloading go through the file helper, and errors
 * of both end in a dialog.
 */
import {
    Component,
    EventEmitter,
    Input,
    type OnChanges,
    type OnDestroy,
    Output,
    type SimpleChanges,
} from '@angular/core';
import { BASIC_PARTS } from '@core/components/parts';
import { CoreConstants } from '@core/constants';
import { CoreFormatDatePipe } from '@core/pipes/format-date';
import { CoreFileHelper, type RemoteFileInfo } from '@core/services/file-helper';
import { CoreFilepool } from '@core/services/filepool';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreMimetypeUtils } from '@core/services/utils/mimetype';
import { CoreTextUtils } from '@core/services/utils/text';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { ignoreErrors } from '@core/utils/promises';
import { isTrueOrOne } from '@core/utils/values';
import { getOpenWithButton, type OpenWithButton } from './open-with';

/** The row of a file of the site: opens it, and keeps a copy on the device. */
@Component({
    selector: 'core-file',
    imports: [BASIC_PARTS, CoreFormatDatePipe],
    templateUrl: './file.html',
    styleUrl: './file-row.scss',
})
export class CoreFileComponent implements OnChanges, OnDestroy {
    /** Lists give a row another one when their files change. */
    @Input() file?: RemoteFileInfo;

    /** What the copy on the device belongs to. */
    @Input() component?: string;
    @Input() componentId?: string | number;

    @Input({ transform: isTrueOrOne }) canDelete = false;

    /** Offers the download also when there is a copy. */
    @Input({ transform: isTrueOrOne }) alwaysDownload = false;
    /**
     * What the page asks for at first; calculateState replaces it with what the site allows. If it
     * is false from the start, the state is never looked up.
     */
    @Input({ transform: isTrueOrOne }) canDownload = true;
    @Input({ transform: isTrueOrOne }) showSize = true;
    @Input({ transform: isTrueOrOne }) showTime = true;

    /** The user wants it gone. The page removes it. */
    @Output() readonly onDelete = new EventEmitter<void>();

    protected fileName = '';
    protected fileIcon = '';
    protected fileSizeReadable = '';
    protected timemodified = 0;
    protected state?: string;
    protected isDownloading = false;
    protected isDownloaded = false;
    protected readonly openWithButton: OpenWithButton | undefined = getOpenWithButton();

    /** Some files can only be opened on the site. */
    protected get canKeep(): boolean {
        // While the state is still unknown this is true.
        return this.state !== CoreConstants.NOT_DOWNLOADABLE;
    }

    private fileUrl = '';
    private siteId = '';
    private observer?: ListenerHandle;
    private isDestroyed = false;

    async ngOnChanges({ file: change }: SimpleChanges): Promise<void> {
        const { file } = this;
        // Changes of the other inputs alone don't start a new lookup.
        if (!change || !file) {
            return;
        }

        const fileUrl = CoreFileHelper.getFileUrl(file);
        // A refreshed list may bring a new object for the same address. The state is then kept, so
        // the buttons don't flicker; for another address it would be wrong.
        if (fileUrl !== this.fileUrl) {
            this.state = undefined;
            this.isDownloading = this.isDownloaded = false;
        }

        this.siteId = CoreSites.getCurrentSiteId();
        this.fileUrl = fileUrl;
        this.fileName = file.filename ?? '';
        // The type given by the site goes first, and the file name serves when there is none.
        this.fileIcon = file.mimetype
            ? CoreMimetypeUtils.getMimetypeIcon(file.mimetype)
            : CoreMimetypeUtils.getFileIcon(this.fileName);
        this.timemodified = file.timemodified ?? 0;
        // Missing, zero and negative sizes show no text at all.
        this.fileSizeReadable = file.filesize && file.filesize > 0 ? CoreTextUtils.bytesToSize(file.filesize, 2) : '';

        if (this.canDownload) {
            await this.followState(file);
        }
    }

    ngOnDestroy(): void {
        // Needed besides off(), because followState may still be waiting for the event name and
        // would subscribe afterwards.
        this.isDestroyed = true;
        this.observer?.off();
    }

    /** @param isOpenButton Whether to open it the way that isn't the default. */
    async openFile(event?: Event, isOpenButton = false): Promise<void> {
        event?.preventDefault();
        event?.stopPropagation();

        const { file } = this;
        if (!file) {
            return;
        }

        // The known state goes along. Errors are dealt with inside, so the line after this runs in
        // either case.
        await this.tellErrors(() =>
            CoreFileHelper.downloadAndOpenFile(
                file,
                this.component,
                this.componentId,
                this.state,
                progress => {
                    // Progress can only switch this on. A later report without calculating leaves
                    // it as it is until the call is over.
                    this.isDownloading ||= 'calculating' in progress && !!progress.calculating;
                },
                undefined,
                isOpenButton ? this.openWithButton?.options : {},
            ),
        );
        // Where nothing had to be downloaded, no event tells that it is over.
        this.isDownloading = this.canDownload && this.state === CoreConstants.DOWNLOADING;
    }

    delete(event: Event): void {
        event.preventDefault();
        event.stopPropagation();

        // Only tells the page; neither the copy nor the list is touched here.
        if (this.canDelete) {
            this.onDelete.emit();
        }
    }

    /** Keeps a copy for later, without opening it. */
    protected async download(event: Event): Promise<void> {
        event.preventDefault();
        event.stopPropagation();

        // The result isn't used, as the row hears of the new state through the event it listens
        // to. Address and site are those stored when the file was set.
        await this.tellErrors(() =>
            CoreFileHelper.downloadFile(
                this.fileUrl,
                this.component,
                this.componentId,
                this.timemodified,
                undefined,
                this.file,
                this.siteId,
            ),
        );
    }

    protected async calculateState(): Promise<void> {
        if (!this.siteId) {
            return;
        }

        // Remembers which file the question is about, since the row may get another one during the
        // two waits below.
        const { file } = this;
        const state = await CoreFilepool.getFileStateByUrl(this.siteId, this.fileUrl, this.timemodified);
        const site = await CoreSites.getSite(this.siteId);
        // Compares the objects, not the addresses. The change to the new object has started a
        // lookup of its own where downloads are allowed.
        if (file !== this.file) {
            return;
        }

        // Where the site forbids downloads, both flags are off whatever the state is, but the
        // state itself is kept for canKeep and openFile.
        this.canDownload = site.canDownloadFiles();
        this.state = state;
        this.isDownloading = this.canDownload && state === CoreConstants.DOWNLOADING;
        this.isDownloaded = this.canDownload && CoreFileHelper.isStateDownloaded(state);
    }

    private async followState(file: RemoteFileInfo): Promise<void> {
        // Events call this with nobody waiting for it, so a failure is swallowed and the row keeps
        // what it showed last.
        const update = (): Promise<void | undefined> => ignoreErrors(this.calculateState());

        // Not awaited, so that a slow lookup doesn't delay the subscription.
        void update();

        // Addresses that can't be downloaded have no events.
        const eventName = await ignoreErrors(CoreFilepool.getFileEventNameByUrl(this.siteId, this.fileUrl));
        // A row that is gone or has another file must not subscribe, as nobody would remove that
        // listener. Until this point the former listener stays; its events do no harm, because
        // update reads the current address.
        if (file === this.file && !this.isDestroyed) {
            this.observer?.off();
            this.observer = eventName ? CoreEvents.on(eventName, update) : undefined;
        }
    }

    /**
     * Takes a function instead of a promise, so errors thrown before the first wait are caught
     * too. It doesn't pass them on, which lets callers tidy up afterwards.
     */
    private async tellErrors(action: () => Promise<unknown>): Promise<void> {
        try {
            await action();
        } catch (error) {
            void CoreDomUtils.showErrorModalDefault(error, 'core.errordownloading', true);
        }
    }
}
