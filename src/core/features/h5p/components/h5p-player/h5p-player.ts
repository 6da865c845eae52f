/*
 * Plays one H5P content within a text and keeps track of whether its package is on the device. At
 * the start it takes the package's address and the display options from the parameters of src and,
 * where the site permits it, asks the filepool for the state and then listens for changes. A tap
 * starts the playing at once and may also queue the package, while the explicit download asks for
 * confirmation first. Both leave the state to the filepool and read it back from there. When the
 * surrounding text is disabled, a controller pauses the content.
 */
import { Component, ElementRef, inject, Input, type OnDestroy, type OnInit, ViewChild } from '@angular/core';
import { ElementController } from '@core/classes/element-controllers/element-controller';
import { BASIC_PARTS } from '@core/components/parts';
import { CoreConstants } from '@core/constants';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreFilepool } from '@core/services/filepool';
import { CoreNetwork } from '@core/services/network';
import { CorePluginFileDelegate } from '@core/services/plugin-file-delegate';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreUrlUtils } from '@core/services/utils/url';
import { CoreDirectivesRegistry } from '@core/singletons/directives-registry';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { CoreLogger } from '@core/singletons/logger';
import { ignoreErrors } from '@core/utils/promises';
import type { H5PDisplayOptions } from '../../classes/types';
import { CoreH5P } from '../../services/h5p';
import { CoreH5PIframeComponent } from '../h5p-iframe/h5p-iframe';

/** A content inside of a text. It begins with a tap: a page may hold many. */
@Component({
    selector: 'core-h5p-player',
    imports: [BASIC_PARTS, CoreH5PIframeComponent],
    templateUrl: './h5p-player.html',
    styleUrl: './h5p-player.scss',
})
export class CoreH5PPlayerComponent implements OnInit, OnDestroy {
    /** Address of the page by which the site plays the content. */
    @Input() src = '';

    /** What the text belongs to: the package is removed with its other files. */
    @Input() component?: string;
    @Input() componentId?: string | number;

    @ViewChild(CoreH5PIframeComponent) protected frame?: CoreH5PIframeComponent;

    protected isPlaying = false;

    /** Of the package. Nothing where it can't be kept on the device. */
    protected state?: string;
    protected fileUrl?: string;
    protected displayOptions?: H5PDisplayOptions;

    private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    private readonly site = CoreSites.getRequiredCurrentSite();
    private readonly logger = CoreLogger.getInstance('CoreH5PPlayerComponent');
    private stateObserver?: ListenerHandle;
    /**
     * Tells ngOnInit, which may still be waiting when the component goes, not to start listening.
     */
    private isDestroyed = false;

    /** Resolves when the state is known for the first time. */
    private hasState?: Promise<void>;

    /** Whether the state is being worked out for the first time. */
    protected isCalculating = false;

    /**
     * An outdated package counts as missing too, so that it is fetched again. While the state is
     * undefined, this and the other checks of the state are all false.
     */
    protected get isMissing(): boolean {
        return this.state === CoreConstants.NOT_DOWNLOADED || this.isOutdated;
    }

    protected get isOutdated(): boolean {
        return this.state === CoreConstants.OUTDATED;
    }

    protected get isDownloaded(): boolean {
        return this.state === CoreConstants.DOWNLOADED;
    }

    protected get isDownloading(): boolean {
        return this.state === CoreConstants.DOWNLOADING;
    }

    async ngOnInit(): Promise<void> {
        const { site, src, element } = this;
        // Registered before the first wait and before the checks below, so that a content whose
        // package can't be kept on the device is paused with its text as well. Outside of a
        // core-format-text there is nothing to register with.
        const text = CoreDirectivesRegistry.resolve(element.closest('core-format-text'), CoreFormatTextDirective);
        text?.addController(new PlayerController(this));

        const params = CoreUrlUtils.extractUrlParams(src);
        this.fileUrl = params.url;
        this.displayOptions = CoreH5P.getDisplayOptionsFromUrlParams(params);

        // Without a package address, for a page of another site or on a site that doesn't offer
        // such files, the state stays undefined. A tap then still plays the content but downloads
        // nothing.
        if (
            !this.fileUrl ||
            !site.containsUrl(src) ||
            !CoreH5P.canDownloadInSite(site) ||
            !CoreH5P.canGetTrustedH5PFileInSite(site)
        ) {
            return;
        }

        this.isCalculating = true;
        // Kept as a promise because a tap may come before the answer, and attemptDownloadInBg
        // waits for it. The flag is cleared on failure too.
        this.hasState = this.calculateState().finally(() => (this.isCalculating = false));
        await this.hasState;
        const event = await ignoreErrors(CoreFilepool.getFileEventNameByUrl(site.getId(), this.fileUrl));
        // The component may have been destroyed during the waits. ngOnDestroy has then already
        // run, and a listener added now would never be taken off.
        if (event && !this.isDestroyed) {
            this.stateObserver = CoreEvents.on(event, () => void this.calculateState());
        }
    }

    ngOnDestroy(): void {
        this.isDestroyed = true;
        this.stateObserver?.off();
    }

    /** Silences the content. The site's own player doesn't listen: it goes, and comes back with the next tap. */
    pause(): void {
        // A local frame stays in place and reports where the user is. That can take up to a
        // second, and nothing here waits for it.
        if (this.frame?.isLocal) {
            void this.frame.pause();
        } else {
            this.isPlaying = false;
        }
    }

    protected play(): void {
        this.isPlaying = true;
        // Not awaited, so the download doesn't hold up the playing, and its failure is logged
        // without a message to the user.
        this.attemptDownloadInBg().catch(error => this.logger.warn('Error downloading H5P in background', error));
    }

    protected async download(): Promise<void> {
        if (!CoreNetwork.isOnline()) {
            void CoreDomUtils.showErrorModal('core.networkerrormsg', true);

            return;
        }

        // Stands before the try, so a rejection here goes to the caller without the message about
        // a failed download.
        await CoreDomUtils.confirmDownloadSize({ size: await this.getSize(), total: true });
        try {
            await this.addToQueue();
        } catch (error) {
            void CoreDomUtils.showErrorModalDefault(error, 'core.errordownloading', true);
            // Reads the state anew, so that it matches the filepool after the failure.
            await this.calculateState();
        }
    }

    /** What is small is there the next time. */
    private async attemptDownloadInBg(): Promise<void> {
        // Until the state is known isMissing is false, and a quick tap would skip the download.
        // Where no state is ever worked out, hasState is undefined and the wait ends at once.
        await this.hasState;
        // The checks run from cheap to costly: the size is asked for last, when the package is
        // missing, the device online and the package not known as broken. Nobody confirms this
        // download, so shouldDownload decides by the size.
        if (
            this.isMissing &&
            CoreNetwork.isOnline() &&
            !(await CoreH5P.isBroken(this.fileUrl ?? '', this.site.getId())) &&
            CoreFilepool.shouldDownload(await this.getSize())
        ) {
            await this.addToQueue();
        }
    }

    /**
     * When the delegate resolves with no size, 0 is used, both for the confirmation and for the
     * check in the background.
     */
    private async getSize(): Promise<number> {
        return (await CorePluginFileDelegate.getFileSize({ fileurl: this.fileUrl }, this.site.getId())) ?? 0;
    }

    private async addToQueue(): Promise<void> {
        await CoreFilepool.addToQueueByUrl(this.site.getId(), this.fileUrl ?? '', this.component, this.componentId);
    }

    /**
     * The one place that sets the state. It runs at the start, at each event of the file and after
     * a failed download.
     */
    private async calculateState(): Promise<void> {
        this.state = await CoreFilepool.getFileStateByUrl(this.site.getId(), this.fileUrl ?? '');
    }
}

/** Has a content stand still while its text is off. */
class PlayerController extends ElementController {
    constructor(private readonly player: CoreH5PPlayerComponent) {
        super(true);
    }

    protected override onEnabled(): void {
        // It goes on with a tap.
    }

    /**
     * Leaves it to the player to choose between pausing the frame and taking it away.
     */
    protected override onDisabled(): void {
        this.player.pause();
    }
}
