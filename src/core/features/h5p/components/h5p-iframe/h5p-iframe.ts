import {
    Component,
    ElementRef,
    EventEmitter,
    inject,
    Input,
    type OnDestroy,
    type OnInit,
    Output,
    ViewChild,
} from '@angular/core';
import { CoreNetworkError } from '@core/classes/errors/networkerror';
import { CoreIframeComponent } from '@core/components/iframe/iframe';
import { CoreLoadErrorComponent } from '@core/components/load-error/load-error';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { BASIC_PARTS } from '@core/components/parts';
import { CoreConstants } from '@core/constants';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { CoreFileHelper } from '@core/services/file-helper';
import { CoreFilepool } from '@core/services/filepool';
import type { PageProgram } from '@core/services/framed-pages';
import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreUrlUtils } from '@core/services/utils/url';
import { NgZone } from '@core/singletons/angular';
import { CoreLogger } from '@core/singletons/logger';
import { CorePromisedValue } from '@core/utils/promised-value';
import { wait } from '@core/utils/timing';
import { type H5PPlay, type H5PTracking, PAUSE, type PausedContent } from '../../classes/played-content';
import { FrameResizer } from '../../classes/frame-resizer';
import { getLocalization } from '../../classes/player-texts';
import type { H5PDisplayOptions } from '../../classes/types';
import { CoreH5P, type H5PLocalPage } from '../../services/h5p';

/** Milliseconds that a content has to pause. */
const PATIENCE = 1000;

/** What is to be known of somebody who plays. */
export interface H5PTrackedPlay extends H5PTracking {
    /** Resolves with the state in which the content was left. Asked for when all that was saved before has arrived. */
    readState(): Promise<string | undefined>;

    /** What the results belong to. It comes back with each. */
    about: unknown;
}

/** Plays a content: from the device when its package is there, and by the site's own player otherwise. */
@Component({
    selector: 'core-h5p-iframe',
    imports: [BASIC_PARTS, CoreIframeComponent, CoreLoadErrorComponent, CoreLoadingComponent],
    template: `
        @if (failure) {
            <core-load-error inline [message]="failure" [retry]="() => begin()" />
        } @else {
            <core-loading [hideUntil]="!!src" [fullscreen]="false">
                @if (src) {
                    <core-iframe
                        [src]="src"
                        [folder]="folder"
                        [program]="program"
                        [iframeHeight]="resizer.height ?? 300"
                        allowFullscreen="true"
                        (message)="hear($event)"
                        (pageShown)="hasBegun = true"
                    />
                    @if (program && !hasBegun) {
                        <ion-spinner [attr.aria-label]="'core.loading' | translate" />
                    }
                }
            </core-loading>
        }
    `,
    styleUrl: './h5p-iframe.scss',
})
export class CoreH5PIframeComponent implements OnInit, OnDestroy {
    /** Address of the package. */
    @Input() fileUrl?: string;

    /** Address of the site's player. Unless given, it is made for the package. */
    @Input() onlinePlayerUrl?: string;
    @Input() displayOptions?: H5PDisplayOptions;
    @Input() tracking?: H5PTrackedPlay;

    /** Emits what the site's player says. What is played from the device goes to whoever keeps the results of "h5p". */
    @Output() message = new EventEmitter<unknown>();

    @ViewChild(CoreIframeComponent) protected frame?: CoreIframeComponent;

    /** Why there is nothing to play. */
    protected failure = '';
    protected src?: string;
    protected folder?: string;
    protected program?: PageProgram;
    protected readonly resizer = new FrameResizer(message => this.frame?.post(message));

    /** Whether the page of the device has loaded. */
    protected hasBegun = false;

    private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    private readonly site = CoreSites.getRequiredCurrentSite();
    private readonly logger = CoreLogger.getInstance('CoreH5PIframeComponent');
    private isPaused?: CorePromisedValue<void>;

    /** Where the user was last, in case the content has to begin again although they never left this page. */
    private state?: string;
    private width = 0;
    private readonly widthObserver = new ResizeObserver(([{ contentRect }]) => {
        const { width } = contentRect;
        // Its height follows from the content, and must not have it measured again.
        if (width === this.width) {
            return;
        }

        this.width = width;
        if (width) {
            this.resizer.measureAgain();
        } else {
            // Another page lies above this one.
            void this.pause();
        }
    });

    /** Whether the content is played from the device, and so begins in the state that it is given. */
    get isLocal(): boolean {
        return !!this.program;
    }

    async ngOnInit(): Promise<void> {
        NgZone.runOutsideAngular(() => this.widthObserver.observe(this.element));
        await this.begin();
    }

    ngOnDestroy(): void {
        this.widthObserver.disconnect();
    }

    /** Silences the content. Resolves when it has told where the user is in it. */
    async pause(): Promise<void> {
        if (this.hasBegun) {
            this.isPaused ??= new CorePromisedValue();
            this.frame?.post(PAUSE);
            await Promise.race([this.isPaused, wait(PATIENCE)]);
        }
    }

    protected async begin(): Promise<void> {
        this.failure = '';
        try {
            const page = await this.findLocalPage();
            if (page) {
                this.playLocally(page);
            } else if (!CoreNetwork.isOnline()) {
                throw new CoreNetworkError();
            } else {
                // It signs people in inside of the frame.
                this.src = CoreUrlUtils.addParamsToUrl(this.getOnlineUrl().replace('export=1', 'export=0'), {
                    preventredirect: false,
                });
            }
        } catch (error) {
            this.failure = CoreDomUtils.getFailureText(error, 'core.h5p.errorloading');
        }
    }

    protected hear(message: unknown): void {
        this.resizer.hear(message);
        if (!this.program) {
            this.message.emit(message);
        } else if ((message as PausedContent | null)?.isPaused) {
            this.state = (message as PausedContent).state;
            this.isPaused?.resolve();
            this.isPaused = undefined;
        }
    }

    private async findLocalPage(): Promise<H5PLocalPage | undefined> {
        const { fileUrl, site } = this;
        const siteId = site.getId();
        const state =
            fileUrl && CoreH5P.canDownloadInSite(site)
                ? await CoreFilepool.getFileStateByUrl(siteId, fileUrl)
                : CoreConstants.NOT_DOWNLOADABLE;

        if (!fileUrl || !CoreFileHelper.isStateDownloaded(state)) {
            return undefined;
        }

        try {
            return await CoreH5P.getLocalPage(fileUrl, siteId);
        } catch (error) {
            this.logger.error('Error loading downloaded index:', error, fileUrl);

            return undefined;
        }
    }

    private playLocally({ src, folder }: H5PLocalPage): void {
        const { tracking } = this;

        this.program = {
            name: 'h5p',
            about: tracking?.about,
            readData: () => this.describePlay(),
            isAsynchronous: true,
        };
        this.folder = folder;
        this.src = src;

        void CoreAnalytics.logEvent({
            type: CoreAnalyticsEventType.VIEW_ITEM,
            ws: 'core_h5p_get_trusted_h5p_file',
            name: 'H5P content',
            data: { category: 'h5p' },
            url: this.getOnlineUrl(),
        });
    }

    private async describePlay(): Promise<H5PPlay> {
        const { displayOptions, site, tracking } = this;

        return {
            displayOptions: displayOptions ?? CoreH5P.getDisplayOptionsFromUrlParams({}),
            siteUrl: site.getURL(),
            user: { id: site.getUserId(), name: site.getInfo()?.username ?? '' },
            texts: getLocalization(),
            state: (await tracking?.readState()) ?? this.state,
            tracking: tracking && pickTracking(tracking),
        };
    }

    private getOnlineUrl(): string {
        const { displayOptions, fileUrl = '', onlinePlayerUrl, site, tracking } = this;

        return (
            onlinePlayerUrl ??
            CoreH5P.calculateOnlinePlayerUrl(site.getURL(), fileUrl, displayOptions, tracking?.component)
        );
    }
}

/** Functions can't be handed to a frame. */
function pickTracking({ trackingUrl, component, agent, saveFreq }: H5PTracking): H5PTracking {
    return { trackingUrl, component, agent, saveFreq };
}
