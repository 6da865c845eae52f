/* eslint-disable @angular-eslint/prefer-inject -- elements inside site texts get this directive by hand */
import {
    type AfterViewInit,
    Directive,
    ElementRef,
    EventEmitter,
    Input,
    type OnChanges,
    type OnDestroy,
    Output,
} from '@angular/core';
import { CoreError } from '@core/classes/errors/error';
import type { CoreSite } from '@core/classes/site/site';
import { CoreConstants } from '@core/constants';
import { CoreFile, FileReadFormat } from '@core/services/file';
import { CoreFilepool } from '@core/services/filepool';
import type { FileActionEventData } from '@core/services/filepool/events';
import { CoreNetwork } from '@core/services/network';
import { CorePlatform } from '@core/services/platform';
import { CoreSites } from '@core/services/sites';
import { CoreUrlUtils } from '@core/services/utils/url';
import { withoutCredentials } from '@core/services/utils/url/file-scripts';
import { CoreUtils } from '@core/services/utils/utils';
import { CoreDirectivesRegistry } from '@core/singletons/directives-registry';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { CoreLogger } from '@core/singletons/logger';
import { Translate } from '@core/singletons/translate';
import { hiddenAddresses } from '@core/utils/hidden-addresses';
import { CorePromisedValue } from '@core/utils/promised-value';
import { maskSecrets } from '@core/utils/mask-secrets';
import { ignoreErrors } from '@core/utils/promises';
import { nextTick } from '@core/utils/timing';

/** Makes the page's address differ from the one that a download uses: iOS hands a shared one few bytes. */
const EMBEDDED_MARKER = '#orvelamobile-embedded';
/**
 * A match ends before a quote, a closing bracket, a space or a semicolon, so of url("...") the
 * address alone is taken. The g flag lets match and replace work on all of them; test or exec
 * would keep a position in this shared object from one call to the next.
 */
const STYLE_URLS = /https?:\/\/[^"') ;]*/gim;

type Attribute = 'src' | 'href' | 'poster';

/** Shows an embedded file of the site from the device when it is there, and fetches it when it is not. */
@Directive({ selector: '[core-external-content]' })
export class CoreExternalContentDirective implements AfterViewInit, OnChanges, OnDestroy {
    @Input() siteId?: string;
    @Input() component?: string;
    @Input() componentId?: string | number;
    @Input() src?: string;
    @Input() href?: string;

    /** The address of a medium that must not begin to load by itself. */
    @Input() targetSrc?: string;
    @Input() poster?: string;

    /** A picture has loaded, or failed to. */
    @Output() readonly onLoad = new EventEmitter<void>();

    /**
     * Turns true when a picture has loaded or failed, and at once for a data: address; a new
     * address for a picture sets it back. While it is true, a deleted file doesn't change the
     * address that is shown.
     */
    loaded = false;
    invalid = false;

    protected readonly element: HTMLElement;
    protected readonly logger = CoreLogger.getInstance('CoreExternalContentDirective');
    /**
     * Angular calls ngOnChanges before ngAfterViewInit. Until the latter has run, changed inputs
     * start no treatment, or the first one would run twice.
     */
    protected initialized = false;

    /** In upper case also for the links inside a vector graphic. */
    private readonly tagName: string;
    private readonly onReady = new CorePromisedValue<void>();
    /**
     * The address that is being followed, with everything to switch off again. setListeners also
     * compares the entry itself to find out whether it was replaced while it waited.
     */
    private readonly listeners: Partial<Record<Attribute, { url: string; handles: ListenerHandle[] }>> = {};

    /** Newest treatment of each attribute: what an older one finds out comes too late. */
    private readonly treatments: Partial<Record<Attribute, number>> = {};
    private loadWait?: AbortController;

    /** A template gives the addresses, so the element's own attributes say nothing. */
    private isBound = false;
    private isDestroyed = false;

    constructor(element: ElementRef<HTMLElement>) {
        this.element = element.nativeElement;
        this.tagName = this.element.tagName.toUpperCase();
        CoreDirectivesRegistry.register(this.element, this);
    }

    ngAfterViewInit(): void {
        if (this.tagName === 'A') {
            this.element.addEventListener('click', event => this.followLink(event));
        }
        void this.checkAndHandleExternalContent();
        this.initialized = true;
    }

    ngOnChanges(): void {
        this.isBound = true;
        if (this.initialized) {
            void this.checkAndHandleExternalContent();
        }
    }

    ngOnDestroy(): void {
        // From here on the functions that startTreatment returned answer true, so a treatment that
        // still waits for its address ends without touching the element.
        this.isDestroyed = true;
        for (const attribute of Object.keys(this.listeners) as Attribute[]) {
            this.removeListeners(attribute);
        }
    }

    /** Resolves when the first treatment is over, well or not. */
    async ready(): Promise<void> {
        await this.onReady;
    }

    /**
     * Treats the inline style, the poster and the main address side by side. Only the main one is
     * awaited, and it alone decides when ready() resolves. Besides the two lifecycle methods, file
     * events and a returning connection call this.
     */
    protected async checkAndHandleExternalContent(): Promise<void> {
        const siteId = this.siteId || CoreSites.getCurrentSiteId();
        void this.handleInlineStyles(siteId);

        const attribute = this.getAttribute();
        if (!attribute) {
            this.invalid = true;
            this.onReady.resolve();

            return;
        }

        if (this.tagName === 'VIDEO' && this.poster) {
            this.handleExternalContent('poster', this.poster, siteId).catch(() => this.showAsIs('poster', this.poster));
        }

        const url = this.getAddress(attribute);
        if (url?.startsWith('data:')) {
            // Nothing is to be fetched, but the count must go up: an older treatment that is still
            // waiting for its address would otherwise overwrite this one.
            this.startTreatment(attribute);
            this.showAsIs(attribute, url);
            this.finishLoad();
            this.onReady.resolve();

            return;
        }

        try {
            await this.handleExternalContent(attribute, url, siteId);
        } catch {
            // The inputs may have changed during the wait. Then a newer treatment is in charge,
            // and the old address must not be written over its result.
            if (url !== this.getAddress(attribute)) {
                return;
            }

            this.showAsIs(attribute, url);
            if (this.tagName === 'IMG') {
                // A picture that is already complete sends no further load event, so waiting for
                // one could last for ever.
                if ((this.element as HTMLImageElement).complete) {
                    this.finishLoad();
                } else {
                    this.waitForLoad();
                }
            }
        } finally {
            this.onReady.resolve();
        }
    }

    protected async handleExternalContent(
        attribute: Attribute,
        url: string | undefined,
        siteId: string,
    ): Promise<void> {
        // Counted before the first await, so the order of the calls decides which treatment is the
        // newest, not the order of the answers.
        const isOvertaken = this.startTreatment(attribute);
        const { tagName } = this;

        if (tagName === 'VIDEO' && attribute !== 'poster') {
            this.handleVideoSubtitles(this.element as HTMLVideoElement);
        }

        const site = await CoreSites.getSite(siteId);
        // The test below lets a link pass only for a file of the site, a theme picture or a
        // Gravatar address; a link to an ordinary web page is refused and keeps its address. For
        // the other tags, an http or https address that isn't on the device is enough.
        const isSiteFile = !!url && site.isSitePluginFileUrl(url);

        if (
            !url ||
            !/^https?:\/\//i.test(url) ||
            CoreUrlUtils.isLocalFileUrl(url) ||
            (tagName === 'A' && !isSiteFile && !site.isSiteThemeImageUrl(url) && !CoreUrlUtils.isGravatarUrl(url))
        ) {
            this.logger.debug(`Ignoring non-downloadable URL: ${maskSecrets(url ?? '')}`);

            throw new CoreError('Non-downloadable URL');
        }

        if (isSiteFile && !site.canDownloadFiles()) {
            // It would show as broken.
            this.element.remove();

            throw new CoreError(Translate.instant('core.cannotdownloadfiles'));
        }

        const finalUrl = await this.getUrlToUse(attribute, url, site);
        if (isOvertaken()) {
            return;
        }
        this.logger.debug(`Using URL ${maskSecrets(finalUrl)} for ${maskSecrets(url)}`);

        if (tagName === 'IMG') {
            this.loaded = false;
            this.waitForLoad();
        }
        if (attribute === 'poster') {
            this.element.setAttribute(attribute, '');
            await nextTick();
        }
        this.showAddress(attribute, finalUrl);
        if (tagName !== 'SOURCE') {
            this.element.setAttribute(`data-original-${attribute}`, withoutCredentials(url));
        }

        void this.setListeners(attribute, url, site);
    }

    /** Returns a function that tells whether a newer treatment has begun. */
    private startTreatment(attribute: Attribute): () => boolean {
        // A second call for src raises its count from 1 to 2; the function from the first call
        // then compares 2 with 1 and answers true. A treatment of the poster leaves this count
        // alone.
        const treatment = (this.treatments[attribute] = (this.treatments[attribute] ?? 0) + 1);

        return () => this.isDestroyed || this.treatments[attribute] !== treatment;
    }

    /**
     * Picks the source by tag and attribute: a downloaded copy for subtitles, getPictureUrl for a
     * poster, getSrcByUrl for an IMG, and getUrlByUrl for films, sounds, links and vector images.
     * As getAttribute hands out the attributes, downloadUnknown is therefore true in the
     * getSrcByUrl call and false in the getUrlByUrl call.
     */
    protected async getUrlToUse(attribute: Attribute, url: string, site: CoreSite): Promise<string> {
        const { tagName } = this;
        const siteId = site.getId();
        const downloadUnknown = tagName === 'IMG';

        let finalUrl: string;
        if (tagName === 'TRACK') {
            // Subtitles from another origin fail on Android.
            finalUrl = await this.fetchCopy(siteId, url);
        } else if (attribute === 'poster') {
            finalUrl = await this.getPictureUrl(site, url);
        } else if (attribute === 'src' && !['SOURCE', 'VIDEO', 'AUDIO'].includes(tagName)) {
            finalUrl = await CoreFilepool.getSrcByUrl(
                siteId,
                url,
                this.component,
                this.componentId,
                0,
                true,
                downloadUnknown,
            );
            if (CoreUrlUtils.isLocalFileUrl(finalUrl) && !CoreFile.isReadableAccount(siteId)) {
                // Lists of accounts show the pictures of people who aren't signed in.
                return await CoreFile.readFile(finalUrl, FileReadFormat.FORMATDATAURL);
            }
        } else {
            finalUrl = await CoreFilepool.getUrlByUrl(
                siteId,
                url,
                this.component,
                this.componentId,
                0,
                true,
                downloadUnknown,
                { isMedia: tagName !== 'A' },
            );
            finalUrl = CoreFile.convertFileSrc(finalUrl);
        }

        // An address that ends in a.webm?token=t becomes one that ends in
        // a.webm?token=t#orvelamobile-embedded. One that already has a fragment keeps its own.
        // Fragments aren't sent to the server, so the request stays the same.
        const needsMarker = !CoreUrlUtils.isLocalFileUrl(finalUrl) && !finalUrl.includes('#') && tagName !== 'A';

        return needsMarker ? finalUrl + EMBEDDED_MARKER : finalUrl;
    }

    /** Where a background or a poster comes from. Nothing else follows them, so they wait for a copy that needs no token. */
    private async getPictureUrl(site: CoreSite, url: string): Promise<string> {
        const copy = site.isSitePluginFileUrl(url) && (await ignoreErrors(this.fetchCopy(site.getId(), url)));

        return copy || CoreFilepool.getSrcByUrl(site.getId(), url, this.component, this.componentId, 0, true, true);
    }

    private async fetchCopy(siteId: string, url: string): Promise<string> {
        // Resolves after the download has ended, and rejects when it fails: getPictureUrl swallows
        // that, while the treatment of subtitles falls back on the plain address.
        const path = await CoreFilepool.downloadUrl(
            siteId,
            url,
            false,
            this.component,
            this.componentId,
            undefined,
            undefined,
            undefined,
            { isMedia: true, isUnasked: true },
        );

        return CoreFile.convertFileSrc(path);
    }

    protected async handleInlineStyles(siteId?: string): Promise<void> {
        const style = this.element.getAttribute('style');
        if (!siteId || !style) {
            return;
        }

        const urls = [...new Set(style.match(STYLE_URLS))].filter(url => !CoreUrlUtils.isLocalFileUrl(url));
        if (!urls.length) {
            return;
        }

        try {
            const site = await CoreSites.getSite(siteId);
            const finalUrls = await Promise.all(urls.map(url => this.getPictureUrl(site, url)));
            // The answers come in the order of urls, whichever is ready first, so the index joins
            // them. Keys are in lower case because the lookup below lowers its address too.
            const newUrls = new Map(urls.map((url, index) => [url.toLowerCase(), finalUrls[index]]));

            // The app may have changed other parts of the style meanwhile.
            const newStyle = this.element.getAttribute('style')?.replace(STYLE_URLS, url => {
                const newUrl = newUrls.get(url.toLowerCase()) ?? url;
                this.logger.debug(`Using URL ${maskSecrets(newUrl)} for ${maskSecrets(url)} in inline styles`);

                return newUrl;
            });
            this.element.setAttribute('style', newStyle ?? '');
        } catch (error) {
            this.logger.error('Error treating inline styles.', this.element, error);
        }
    }

    /** Players put subtitles over what they please; here they stand at the bottom. */
    protected handleVideoSubtitles(video: HTMLVideoElement): void {
        if (!video.textTracks) {
            return;
        }

        video.textTracks.onaddtrack = ({ track }) => {
            if (!track) {
                return;
            }

            // Works on all cues at the first change that finds them, then removes itself, as the
            // new places last. While the track has no cues yet, it stays for the next change.
            track.oncuechange = () => {
                if (!track.cues) {
                    return;
                }

                for (const cue of Array.from(track.cues) as VTTCue[]) {
                    // With snapToLines off, line is a percentage of the height, so 90 puts the cue
                    // near the lower edge; size 100 gives it the full width.
                    cue.snapToLines = false;
                    cue.line = 90;
                    cue.size = 100;
                }
                track.oncuechange = null;
            };
        };
    }

    /** Follows the file, and fetches a large one when somebody plays or opens it. */
    protected async setListeners(attribute: Attribute, url: string, site: CoreSite): Promise<void> {
        // A treatment that a file event or a connection has started comes by here with the same
        // address, and the present listeners go on serving it.
        if (this.listeners[attribute]?.url === url) {
            return;
        }

        this.removeListeners(attribute);
        const listener = { url, handles: [] as ListenerHandle[] };
        // Entered before the awaits below: a call for the same address then returns early, and one
        // for another address replaces the entry, which the comparison after the awaits notices.
        this.listeners[attribute] = listener;

        const siteId = site.getId();
        let state = await CoreFilepool.getFileStateByUrl(siteId, url);
        const eventName = await CoreFilepool.getFileEventNameByUrl(siteId, url).catch(() => undefined);
        if (!eventName || this.isDestroyed || this.listeners[attribute] !== listener) {
            return;
        }

        listener.handles.push(
            CoreEvents.on(eventName, async (data: unknown) => {
                const { action, success } = data as FileActionEventData;
                if (action === 'download' && !success) {
                    return;
                }

                if (action === 'deleted') {
                    // Who removes a file doesn't want it back at once. A picture that has loaded stays on the screen.
                    state = CoreConstants.NOT_DOWNLOADED;
                    // Only a picture or a data: address sets loaded, so a film or a link gets its
                    // address from the site again here.
                    if (!this.loaded) {
                        this.showAddress(attribute, await site.checkAndFixPluginfileURL(url));
                    }

                    return;
                }

                const newState = await CoreFilepool.getFileStateByUrl(siteId, url);
                // Events that leave the state as it was cause no work. From not downloaded over
                // downloading to downloaded, the address is treated once, at the end.
                if (newState === state) {
                    return;
                }

                state = newState;
                if (newState === CoreConstants.DOWNLOADING) {
                    return;
                }

                const handle = (): unknown => this.checkAndHandleExternalContent();
                if (isPlaying(this.element)) {
                    // A new address would start the film or sound again, so the copy only helps out if the connection drops.
                    this.element.addEventListener('error', handle, { once: true });
                } else {
                    handle();
                }
            }),
        );

        const { tagName } = this;
        if (attribute === 'poster') {
            return;
        }

        // A SOURCE gets no play event and has no error state that hasFailed knows, so its player
        // is used. Outside of a player this is null, and the uses below allow for that.
        const clickable = tagName === 'SOURCE' ? this.element.closest('video, audio') : this.element;
        // The browser doesn't try again.
        const connections = CoreNetwork.onConnectShouldBeStable().subscribe(() => {
            if (hasFailed(clickable)) {
                void this.checkAndHandleExternalContent();
            }
        });
        listener.handles.push({ off: () => connections.unsubscribe() });

        if (!['VIDEO', 'AUDIO', 'A', 'SOURCE'].includes(tagName)) {
            return;
        }

        const abort = new AbortController();
        listener.handles.push({ off: () => abort.abort() });
        clickable?.addEventListener(
            tagName === 'A' ? 'click' : 'play',
            () => {
                // Asks the pool for the file while no current copy is there or coming, and only on
                // Wi-Fi. The address in the answer is dropped; what changes for the file is learnt
                // through the event handler above.
                if (state !== CoreConstants.DOWNLOADED && state !== CoreConstants.DOWNLOADING && CoreNetwork.isWifi()) {
                    // A medium that plays by itself was asked for by nobody.
                    const isUnasked = clickable instanceof HTMLMediaElement && clickable.autoplay;
                    CoreFilepool.getUrlByUrl(siteId, url, this.component, this.componentId, 0, isUnasked, false, {
                        isMedia: tagName !== 'A',
                    }).catch(() => undefined);
                }
            },
            { signal: abort.signal },
        );
    }

    protected waitForLoad(): void {
        this.loadWait?.abort();
        this.loadWait = new AbortController();

        const { signal } = this.loadWait;
        const finish = (): void => {
            // Whichever comes first, load or error, removes the other, so one wait ends in one
            // onLoad.
            this.loadWait?.abort();
            this.finishLoad();
        };
        this.element.addEventListener('load', finish, { signal });
        this.element.addEventListener('error', finish, { signal });
    }

    private showAddress(attribute: Attribute, url: string): void {
        if (this.tagName === 'SOURCE') {
            // A player ignores a new address of a source that it knows.
            this.addSource(url);
        } else if (this.tagName === 'A') {
            // The user's token is needed only when the link is opened.
            hiddenAddresses.set(this.element, url);
            // The attribute shows an address on the device as it is, but for an online one the
            // plain form of href; followLink finds the real one in hiddenAddresses.
            this.element.setAttribute(
                attribute,
                CoreUrlUtils.isLocalFileUrl(url) ? url : CoreUrlUtils.unfixPluginfileURL(this.href),
            );
        } else {
            this.element.setAttribute(attribute, url);
            if (attribute === 'src') {
                hideOncePlayable(this.element, this.element, url);
            }
        }

        if (this.tagName === 'IMG' && CoreUrlUtils.isLocalFileUrl(url)) {
            // Other sizes of the picture would come first, and only the site has them.
            this.element.removeAttribute('srcset');
            this.element
                .closest('picture')
                ?.querySelectorAll('source')
                .forEach(source => source.remove());
        }
    }

    /** Opens the link where `core-link` doesn't: the browser knows the address without the token. */
    private followLink(event: Event): void {
        // No entry means that the link was shown as it is, and the browser follows it. A click
        // that another listener has already handled is left alone, or the address could be opened
        // twice.
        const url = hiddenAddresses.get(this.element);

        if (url && !event.defaultPrevented) {
            event.preventDefault();
            void CoreUtils.openInBrowser(url);
        }
    }

    private showAsIs(attribute: Attribute, url?: string): void {
        // An element without a parent may have been taken out because files can't be downloaded,
        // and must stay without an address.
        if (!url || !this.element.parentNode) {
            return;
        }

        // A bound address is written when the attribute differs, since Angular gave it only to the
        // input. An element from a text keeps the address it has. An equal value isn't written
        // again, as that would start the loading anew.
        if (this.tagName === 'SOURCE') {
            this.addSource(url);
        } else if (
            this.isBound ? this.element.getAttribute(attribute) !== url : !this.element.getAttribute(attribute)
        ) {
            this.element.setAttribute(attribute, url);
        }
    }

    protected addSource(url: string): void {
        if (this.tagName !== 'SOURCE') {
            return;
        }

        const source = document.createElement('source');
        const type = this.element.getAttribute('type');
        source.setAttribute('src', url);
        if (type) {
            // On Android, video/quicktime becomes video/mp4, as a player skips a source whose type
            // it says it can't play. Other types are passed on.
            source.setAttribute('type', CorePlatform.isAndroid() && type === 'video/quicktime' ? 'video/mp4' : type);
        }
        this.element.before(source);

        // Some browsers look for sources only once. What plays already goes on.
        const media = this.element.closest<HTMLMediaElement>('video, audio');
        hideOncePlayable(media, source, url);
        // load() resets a player, so it is called only while that is paused and has nothing yet.
        if (media?.paused && media.readyState === HTMLMediaElement.HAVE_NOTHING) {
            media.load();
        }
    }

    private finishLoad(): void {
        this.loaded = true;
        this.onLoad.emit();
    }

    private removeListeners(attribute: Attribute): void {
        this.listeners[attribute]?.handles.forEach(handle => handle.off());
        delete this.listeners[attribute];
    }

    private getAddress(attribute: 'src' | 'href'): string | undefined {
        if (attribute === 'href') {
            return this.href;
        }

        return this.tagName === 'IMG' ? this.src : this.targetSrc || this.src;
    }

    private getAttribute(): 'src' | 'href' | undefined {
        switch (this.tagName) {
            case 'A':
            case 'IMAGE':
                return 'href';
            case 'IMG':
            case 'AUDIO':
            case 'VIDEO':
            case 'SOURCE':
            case 'TRACK':
                return 'src';
            default:
                return undefined;
        }
    }
}

/** Whether a picture, a film or a sound couldn't be loaded. */
function hasFailed(element: Element | null): boolean {
    // A picture counts as failed when it is complete but has no width. Null and other elements,
    // such as links, never do.
    return element instanceof HTMLMediaElement
        ? !!element.error || element.networkState === HTMLMediaElement.NETWORK_NO_SOURCE
        : element instanceof HTMLImageElement && element.complete && !element.naturalWidth;
}

function isPlaying(element: Element): boolean {
    // A medium that was paused after a start counts too, since its played ranges remain; a failed
    // one doesn't, so it gets the new address at once.
    return element instanceof HTMLMediaElement && element.played.length > 0 && !hasFailed(element);
}

/** A film or a sound that has begun to load doesn't need the attribute any more, in which the user's token may stand. */
function hideOncePlayable(media: Element | null, source: Element, url: string): void {
    if (media instanceof HTMLMediaElement && maskSecrets(url) !== url) {
        media.addEventListener(
            'loadedmetadata',
            () => {
                // By now a newer address may stand there, and that one must stay. Taking the
                // attribute away doesn't stop a medium that has its metadata.
                if (source.getAttribute('src') === url) {
                    source.removeAttribute('src');
                }
            },
            { once: true },
        );
    }
}
