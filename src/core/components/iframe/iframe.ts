import {
    ChangeDetectorRef,
    Component,
    ElementRef,
    EventEmitter,
    inject,
    Input,
    type OnChanges,
    type OnDestroy,
    Output,
    type SimpleChanges,
    ViewChild,
} from '@angular/core';
import { NavigationStart } from '@angular/router';
import type { Subscription } from 'rxjs';
import { CoreNavBarButtonsComponent } from '@core/components/navbar-buttons/navbar-buttons';
import { BASIC_PARTS } from '@core/components/parts';
import { CoreLinkDirective } from '@core/directives/link';
import type { OpenFrame } from '@core/native/folder-frames';
import { StatusBar } from '@core/native/status-bar';
import { getPackageFolder } from '@core/services/filepool/packages';
import { CoreFramedPages, type PageProgram } from '@core/services/framed-pages';
import { CorePlatform } from '@core/services/platform';
import { CoreScreen, CoreScreenOrientation } from '@core/services/screen';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { coverPage } from '@core/services/utils/dom/back';
import { CoreIframeUtils } from '@core/services/utils/iframe';
import { getFrameAddress, isFrameInside, showHiddenAddress } from '@core/services/utils/iframe/elements';
import { canOpenInApp } from '@core/services/utils/iframe/offline';
import { CoreUrlUtils } from '@core/services/utils/url';
import { getSiteFilePath } from '@core/services/utils/url/file-scripts';
import { NgZone, Router } from '@core/singletons/angular';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { CoreUrl } from '@core/singletons/url';
import { BackPriority } from '@core/utils/back-button';
import { FRAME_RIGHTS } from '@core/utils/frame-rights';
import { isTrueOrOne } from '@core/utils/values';
import { parseWebAddress } from '@core/utils/web-address';

const FULLSCREEN_CLASS = 'core-iframe-fullscreen';

/** The shorter side of larger screens, in pixels. */
const TABLET_SIZE = 600;

/**
 * Shows a web page or a file of the device inside a page of the app:
 *
 *     <core-iframe [src]="url" showFullscreenOnToolbar="true" />
 */
@Component({
    selector: 'core-iframe',
    imports: [BASIC_PARTS, CoreLinkDirective, CoreNavBarButtonsComponent],
    templateUrl: './iframe.html',
    styleUrl: './iframe.scss',
    host: { '[class.core-iframe-filling]': "iframeHeight === '100%'" },
})
export class CoreIframeComponent implements OnChanges, OnDestroy {
    /** Milliseconds after which the page is shown whether it has loaded or not. */
    static loadingTimeout = 15000;

    @Input() src?: string;

    /** Address of the folder whose files a page of the device can use. Unless given, the folder of its package. */
    @Input() folder?: string;

    /** Answers the calls of a page of the device. */
    @Input() program?: PageProgram;

    /** Pixels, or a size with its unit. */
    @Input({ transform: toSize }) iframeWidth = '100%';
    @Input({ transform: toSize }) iframeHeight = '100%';

    /** Lets the page itself take the whole screen. */
    @Input({ transform: toBoolean }) allowFullscreen = false;

    /** Adds a button to the header that gives the page more room. Pages of the site can ask for it too. */
    @Input({ transform: toBoolean }) showFullscreenOnToolbar = false;

    /** Gives the page more room when the device is turned on its side. */
    @Input({ transform: toBoolean }) autoFullscreenOnRotate = false;

    /** Signs the user in to pages of the site. */
    @Input() allowAutoLogin = true;

    /** Emits the frame whenever a page has loaded in it. */
    @Output() loaded = new EventEmitter<HTMLIFrameElement>();

    /** Emits the path of each page of the device that is shown, inside of its folder. */
    @Output() pageShown = new EventEmitter<string>();

    /** Emits what such a page or its program posts, and what a page of the network does that has the address of `src`. */
    @Output() message = new EventEmitter<unknown>();

    @ViewChild('iframe', { static: true }) protected iframe!: ElementRef<HTMLIFrameElement>;

    loading = true;
    displayHelp = false;
    fullscreen = false;
    initialized = false;

    /** Address of a PDF that is offered as a link, because it may not be shown in the frame. */
    protected documentUrl?: string;
    protected navSubscription?: Subscription;
    protected orientationObs?: ListenerHandle;
    protected readonly messageListenerFunction = (event: MessageEvent): void => this.onIframeMessage(event);
    private readonly element: HTMLElement = inject(ElementRef).nativeElement;
    private readonly changeDetector = inject(ChangeDetectorRef);
    private loadingTimer?: ReturnType<typeof setTimeout>;
    private isDestroyed = false;
    private openFrame?: OpenFrame;

    /** Gives "Back" to the page again after the full screen. */
    private uncoverPage?: () => void;

    /** Ends the wait for a reader whose package was replaced by that of another screen. */
    private waiting = new AbortController();

    constructor() {
        // Pages post a lot that is none of the app's business, and must not redraw it.
        NgZone.runOutsideAngular(() => window.addEventListener('message', this.messageListenerFunction));
    }

    async ngOnChanges(changes: SimpleChanges): Promise<void> {
        // Counts from the next page on, and the framework binds it in no template.
        this.iframe.nativeElement.allowFullscreen = this.allowFullscreen;

        if (changes['src']) {
            await this.load();
        }
    }

    ngOnDestroy(): void {
        this.isDestroyed = true;
        this.waiting.abort();
        if (this.fullscreen) {
            // Nobody else could bring the rest of the app back.
            this.toggleFullscreen(false, false);
        }

        clearTimeout(this.loadingTimer);
        this.orientationObs?.off();
        this.navSubscription?.unsubscribe();
        window.removeEventListener('message', this.messageListenerFunction);
        void this.close();
    }

    /** Sends a message to the page that is shown, and to its program. */
    post(message: unknown): void {
        if (this.openFrame) {
            this.openFrame.post(message);
        } else if (this.origin) {
            this.iframe.nativeElement.contentWindow?.postMessage(message, this.origin);
        }
    }

    /**
     * Ends the pages of the device. Resolves when what they saved in their last moment is kept. A screen whose pages save waits
     * for it before it is left.
     */
    async close(): Promise<void> {
        const { openFrame } = this;
        this.openFrame = undefined;
        await openFrame?.close();
    }

    /**
     * Gives the page more room, or takes it back.
     *
     * @param isTurned Whether the device was only turned. Nobody has opened anything then, so "Back" leaves the page at once.
     */
    toggleFullscreen(enable = !this.fullscreen, notifyIframe = true, isTurned = false): void {
        this.fullscreen = enable;
        this.uncoverPage?.();
        this.uncoverPage =
            enable && !isTurned
                ? coverPage(this.element, BackPriority.FULL_SCREEN, () =>
                      NgZone.run(() => this.toggleFullscreen(false)),
                  )
                : undefined;

        if (CorePlatform.isMobile()) {
            StatusBar.setVisible(!enable);
        }
        document.body.classList.toggle(FULLSCREEN_CLASS, enable);
        CoreEvents.trigger(CoreEvents.FULL_SCREEN_CHANGED, { enabled: enable });

        if (notifyIframe) {
            const message = enable ? 'enterFullScreen' : 'exitFullScreen';
            if (this.openFrame) {
                this.openFrame.post(message);
            } else {
                this.iframe.nativeElement.contentWindow?.postMessage(message, '*');
            }
        }
    }

    openIframeHelpModal(): void {
        CoreIframeUtils.openIframeHelpModal();
    }

    private async load(): Promise<void> {
        const { src } = this;
        const iframe = this.iframe.nativeElement;
        const isLocal = CoreUrlUtils.isLocalFileUrl(src ?? '');
        // Any other address would be a page or a script of the app's own.
        let url = src && (isLocal || CoreUrlUtils.isHttpURL(src)) ? src : '';

        // Browsers show no PDF in a sandbox. Only the site's files are known to be what their names say.
        const address = isLocal ? undefined : parseWebAddress(url);
        const isDocument = !!address && /\.pdf$/i.test(address.pathname);
        const site = CoreSites.getCurrentSite();
        const isSiteDocument = isDocument && !!site && !!getSiteFilePath(url, site.getURL());
        this.documentUrl = isDocument && !isSiteDocument ? url : undefined;
        if (this.documentUrl) {
            url = '';
        }

        if (!this.initialized) {
            this.loading = !isLocal;
        }
        if (url && !isLocal) {
            url = await this.prepareRemoteUrl(url);
            if (src !== this.src) {
                return;
            }
        }

        if (!isLocal) {
            await this.close();
            if (src !== this.src) {
                return;
            }

            if (isSiteDocument) {
                iframe.removeAttribute('sandbox');
            } else {
                iframe.setAttribute('sandbox', FRAME_RIGHTS);
            }
        }
        setTimeout(() => {
            this.initialize();
            if (isLocal) {
                void this.showFile(url);
            } else if (url || getFrameAddress(iframe)) {
                showHiddenAddress(iframe, url || 'about:blank');
            }
        });
    }

    protected async prepareRemoteUrl(src: string): Promise<string> {
        const site = CoreSites.getCurrentSite();
        let url = CoreUrlUtils.getYoutubeEmbedUrl(src) ?? src;

        this.displayHelp = CoreIframeUtils.shouldDisplayHelpForUrl(url);

        if (site && this.allowAutoLogin) {
            url = await site.getAutoLoginUrl(url, false);
        }
        if (site?.isVersionGreaterEqualThan('3.7') && CoreUrl.isVimeoVideoUrl(url)) {
            url = CoreUrl.getVimeoPlayerUrl(url, site) ?? url;
        }

        await CoreIframeUtils.fixIframeCookies(url);

        return url;
    }

    /**
     * A page that somebody else has written. It gets nowhere near the app.
     *
     * @param startUrl The page to begin with, if another one of the same folder.
     */
    protected async showFile(url: string, startUrl = url): Promise<void> {
        const iframe = this.iframe.nativeElement;
        const folder = this.folder ?? getPackageFolder(url);
        let shownUrl = url;
        this.waiting.abort();

        await this.close();
        if (url !== this.src || this.isDestroyed) {
            return;
        }

        const opened = CoreFramedPages.show(
            iframe,
            {
                url: startUrl,
                folder,
                onLoad: path => {
                    shownUrl = folder && path ? `${folder}/${path}` : url;
                    this.loaded.emit(iframe);
                    this.pageShown.emit(path);
                },
                onOpen: (href, target) => CoreIframeUtils.linkClicked({ href, target }),
                canOpen: address => canOpenInApp(address),
                onReplaced: () => {
                    if (this.openFrame === opened) {
                        this.openFrame = undefined;
                        // A program begins with its first page, and knows by itself where its reader was.
                        this.showWhenBack(url, this.program ? url : shownUrl);
                    }
                },
                onMessage: message => {
                    this.switchFullscreen(message);
                    this.message.emit(message);
                },
            },
            this.program,
        );
        this.openFrame = opened;

        try {
            await opened.loaded;
        } catch {
            // Unless somebody has left meanwhile.
            if (this.openFrame === opened) {
                void CoreDomUtils.showErrorModal('core.errorloadingcontent', true);
            }
        }
    }

    /** Begins a page of the device again when its reader comes back from the package that has taken its place. */
    private showWhenBack(url: string, startUrl: string): void {
        this.waiting = new AbortController();
        document.addEventListener(
            'ionViewDidEnter',
            ({ target }) => {
                if ((target as Element).contains(this.element) && !this.isInHiddenPage()) {
                    void this.showFile(url, startUrl);
                }
            },
            { capture: true, signal: this.waiting.signal },
        );
    }

    protected initialize(): void {
        if (this.initialized || this.isDestroyed) {
            return;
        }

        this.initialized = true;
        // What follows reads the frame's address.
        this.changeDetector.detectChanges();
        if (this.showFullscreenOnToolbar || this.autoFullscreenOnRotate) {
            this.configureFullscreen();
        }

        const iframe = this.iframe.nativeElement;
        CoreIframeUtils.treatFrame(iframe, () => void this.load());

        iframe.addEventListener('load', () => {
            this.loading = false;
            this.loaded.emit(iframe);
        });
        iframe.addEventListener('error', () => {
            this.loading = false;
            void CoreDomUtils.showErrorModal('core.errorloadingcontent', true);
        });

        if (this.loading) {
            this.loadingTimer = setTimeout(() => (this.loading = false), CoreIframeComponent.loadingTimeout);
        }
    }

    protected configureFullscreen(): void {
        this.navSubscription = Router.events.subscribe(event => {
            if (event instanceof NavigationStart && this.fullscreen) {
                this.toggleFullscreen(false);
            }
        });

        if (!this.autoFullscreenOnRotate) {
            return;
        }

        const follow = (isLandscape: boolean): void => {
            if (this.fullscreen !== isLandscape) {
                this.toggleFullscreen(isLandscape, true, true);
            }
        };
        // Tablets and desktops are wide most of the time, and begin with the menu.
        follow(CoreScreen.isLandscape && Math.min(screen.width, screen.height) < TABLET_SIZE);
        this.orientationObs = CoreEvents.on(CoreEvents.ORIENTATION_CHANGE, ({ orientation }) => {
            if (!this.isInHiddenPage()) {
                follow(orientation === CoreScreenOrientation.LANDSCAPE);
            }
        });
    }

    /** Whether another page lies above this one. */
    protected isInHiddenPage(): boolean {
        return !this.element.closest('.ion-page') || !!this.element.closest('.ion-page-hidden');
    }

    /** That of the page of the network that is shown. */
    private get origin(): string | undefined {
        return this.src && CoreUrlUtils.isHttpURL(this.src) && !CoreUrlUtils.isLocalFileUrl(this.src)
            ? new URL(this.src).origin
            : undefined;
    }

    protected onIframeMessage({ data, source, origin }: MessageEvent): void {
        const { contentWindow } = this.iframe.nativeElement;

        if (this.message.observed && contentWindow && source === contentWindow && origin === this.origin) {
            NgZone.run(() => this.message.emit(data));
        }

        // Pages below this one may have frames too.
        const isInside = !!contentWindow && (source === contentWindow || isFrameInside(source, contentWindow));
        if (isInside && (data === 'exitFullScreen' || this.isSitePage(origin))) {
            this.switchFullscreen(data);
        }
    }

    /** In full screen nothing tells whose page it is, so a stranger's page could pose as the app. */
    private isSitePage(sender: string): boolean {
        const site = parseWebAddress(CoreSites.getCurrentSite()?.getURL() ?? '')?.origin;

        // Files of the device have no address of the network.
        return !this.origin || (this.origin === site && sender === site);
    }

    private switchFullscreen(message: unknown): void {
        const isRequest =
            (message === 'enterFullScreen' && this.showFullscreenOnToolbar && !this.fullscreen) ||
            (message === 'exitFullScreen' && this.fullscreen);

        if (isRequest) {
            NgZone.run(() => this.toggleFullscreen(message === 'enterFullScreen', false));
        }
    }
}

function toBoolean(value: unknown): boolean {
    return isTrueOrOne(value);
}

function toSize(value?: string | number): string {
    return CoreDomUtils.formatPixelsSize(value) || '100%';
}
