/*
 * Prepares the links, pictures, media and frames of one text, in two phases. Construction rewrites
 * the elements while they are still outside the page, and collects directives for their files,
 * controllers for media and frames, and the frames themselves. `start` then begins the loading,
 * files in batches, and must wait until the elements are in the page. Whoever creates the object
 * takes over the controllers and destroys them; `destroy` ends the directives and the batches
 * still to come.
 */
import { ElementRef } from '@angular/core';
import type { ElementController } from '@core/classes/element-controllers/element-controller';
import { type FrameElement, FrameElementController } from '@core/classes/element-controllers/frame-element-controller';
import { MediaElementController } from '@core/classes/element-controllers/media-element-controller';
import type { CoreSite } from '@core/classes/site/site';
import { CoreExternalContentDirective } from '@core/directives/external-content';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreIframeUtils } from '@core/services/utils/iframe';
import { showHiddenAddress } from '@core/services/utils/iframe/elements';
import { CoreTextUtils } from '@core/services/utils/text';
import { CoreUrlUtils } from '@core/services/utils/url';
import { CoreDom } from '@core/singletons/dom';
import { getSiteFilePath } from '@core/services/utils/url/file-scripts';
import { CoreUrl } from '@core/singletons/url';
import { Translate } from '@core/singletons/translate';
import { hiddenAddresses } from '@core/utils/hidden-addresses';
import { adaptImage } from './images';

/**
 * `siteId` decides whether files go through directives, `site` whether frames can ask for keys.
 * The site may be missing while its ID is there, as when it could not be loaded.
 */
interface Options {
    site?: CoreSite;
    siteId?: string;
    component?: string;
    componentId?: string | number;
    adaptImages: boolean;
    isEnabled: boolean;
}

/** A page that only the user may see. It gets its address once somebody sees it, and each time anew: a sign-in key works once. */
class PrivateFrameController extends FrameElementController {
    private readonly src: string;

    constructor(
        private readonly privateFrame: HTMLIFrameElement,
        enabled: boolean,
        private readonly getUrl: () => Promise<string>,
    ) {
        super(privateFrame, enabled);

        // Noted before the attribute goes, as the frame itself no longer tells it afterwards. It
        // also serves as the fallback when `getUrl` fails.
        this.src = privateFrame.src;
        hiddenAddresses.set(privateFrame, this.src);
        privateFrame.removeAttribute('src');
    }

    /** Shows the page, unless it is off. */
    async load(): Promise<void> {
        // Checked before an address is asked for, so a frame that is off uses up no key. Switching
        // it on comes back here through `onEnabled`.
        if (this.enabled) {
            showHiddenAddress(this.privateFrame, await this.getUrl().catch(() => this.src));
        }
    }

    protected override onEnabled(): void {
        super.onEnabled();
        void this.load();
    }
}

/** How many files begin to load before the page may do something else. */
const FILES_AT_ONCE = 10;

/** The elements of one text that need the app: links, pictures, media and frames. */
export class SiteTextElements {
    /**
     * The directive that shows the text uses this very array and adds the controllers of filters
     * to it, so it must not be replaced or copied.
     */
    readonly controllers: ElementController[] = [];
    private readonly directives: CoreExternalContentDirective[] = [];
    /** Frames, with what loads those anew that need more than their address. */
    private readonly frames = new Map<FrameElement, (() => void) | undefined>();
    /**
     * Read by the timers of `loadFiles`, which may still fire after the text has gone.
     */
    private isDestroyed = false;

    constructor(
        container: ParentNode,
        private readonly options: Options,
    ) {
        // Anchors with `data-app-url` get their click action from `treatAppLinks` instead.
        for (const anchor of container.querySelectorAll<HTMLElement>('a:not([data-app-url])')) {
            this.addExternalContent(anchor);
        }
        for (const image of container.querySelectorAll<HTMLImageElement>('img')) {
            this.treatImage(image);
        }
        for (const media of container.querySelectorAll<HTMLMediaElement>('audio, video')) {
            this.treatMedia(media, media.tagName === 'VIDEO');
        }
        // `querySelectorAll` gives a fixed list, so `treatFrame` can replace a frame by a link
        // while the loop runs.
        for (const frame of container.querySelectorAll<FrameElement>('iframe, frame, object, embed')) {
            this.treatFrame(frame);
        }
        // Pictures in vector graphics, and backgrounds of any other element.
        for (const element of container.querySelectorAll<HTMLElement>(
            'image, [style*="://"]:not(a, img, audio, video)',
        )) {
            // The selector leaves out pictures and media with a style, which would otherwise get a
            // second directive here.
            this.addExternalContent(element);
        }

        if (container.querySelector('[data-toggle="tooltip"]')) {
            CoreDomUtils.handleBootstrapTooltips(container as HTMLElement);
        }
    }

    /** Begins to load, once the elements are in the page. */
    start(): void {
        this.loadFiles();
        this.frames.forEach((reload, frame) => {
            // Private frames lost their address during construction and get their first one here.
            // The others have no `reload` and kept theirs.
            reload?.();
            CoreIframeUtils.treatFrame(frame, reload);
        });
    }

    destroy(): void {
        this.isDestroyed = true;
        this.directives.forEach(directive => directive.ngOnDestroy());
    }

    /**
     * With 25 directives, 0 to 9 begin at once, 10 to 19 after a timer and 20 to 24 after another.
     * Exactly ten need no timer, as `next` is then not below the length.
     */
    private loadFiles(first = 0): void {
        if (this.isDestroyed) {
            return;
        }

        const next = first + FILES_AT_ONCE;
        this.directives.slice(first, next).forEach(directive => directive.ngAfterViewInit());
        if (next < this.directives.length) {
            setTimeout(() => this.loadFiles(next));
        }
    }

    private addExternalContent(element: HTMLElement): void {
        const { siteId, component, componentId } = this.options;
        // Without an ID the element keeps its own address. `treatImage` and `treatMedia` check the
        // same ID before they take an address away, or nothing would bring it back.
        if (!siteId) {
            return;
        }

        const directive = new CoreExternalContentDirective(new ElementRef(element));
        // An empty attribute counts as missing, so an empty `href` gives way to `xlink:href`. The
        // values are copied now, and callers may remove the attributes afterwards.
        const read = (name: string): string | undefined => element.getAttribute(name) || undefined;
        Object.assign(directive, {
            siteId,
            component,
            componentId,
            src: read('src'),
            href: read('href') ?? read('xlink:href'),
            targetSrc: read('target-src'),
            poster: read('poster'),
        });
        this.directives.push(directive);
    }

    private treatImage(image: HTMLImageElement): void {
        const src = image.getAttribute('src');
        if (!src) {
            return;
        }

        this.addExternalContent(image);

        // Otherwise it would be fetched twice: here, and by the file pool.
        if (this.options.siteId && /^https?:/i.test(src)) {
            // Only after `addExternalContent`, which has copied the address. A `data:` picture
            // keeps its own, as there is nothing to fetch.
            image.removeAttribute('src');
        }
        if (this.options.adaptImages && !image.classList.contains('icon')) {
            adaptImage(image);
        }
    }

    private treatMedia(media: HTMLMediaElement, isVideo = false): void {
        media.classList.add('core-media-adapt-width');

        // Splitting an empty attribute yields one empty string, which the filter drops. So a
        // missing list becomes `nodownload`, and `nofullscreen` becomes `nofullscreen nodownload`.
        const controls = (media.getAttribute('controlsList') ?? '').trim().split(/\s+/).filter(Boolean);
        if (!controls.includes('nodownload')) {
            media.setAttribute('controlsList', [...controls, 'nodownload'].join(' '));
        }

        const needsPlaceholder = isVideo && !media.getAttribute('poster');
        if (needsPlaceholder) {
            fixVideoSrcPlaceholder(media);
        }
        // After the placeholder, because the directive copies `src` at this moment and would miss
        // the added fragment.
        this.addExternalContent(media);

        for (const source of media.querySelectorAll('source')) {
            if (needsPlaceholder) {
                fixVideoSrcPlaceholder(source);
            }
            if (this.options.siteId) {
                // Moved before the directive reads the attributes, so that it finds the address in
                // `target-src` and the browser finds none to fetch by itself.
                source.setAttribute('target-src', source.getAttribute('src') ?? '');
                source.removeAttribute('src');
                this.addExternalContent(source);
            }
        }
        media.querySelectorAll('track').forEach(track => this.addExternalContent(track));

        // Outside of links, a click plays it; it neither folds the text nor opens what the text stands for.
        if (!CoreDom.closestLink(media)) {
            media.addEventListener('click', event => event.stopPropagation());
        }
        this.controllers.push(new MediaElementController(media, this.options.isEnabled));
    }

    private treatFrame(frame: FrameElement): void {
        const { site } = this.options;
        let getPrivateUrl: (() => Promise<string>) | undefined;

        // The property resolves relative addresses, which `new URL` below would reject. A frame
        // without an address skips all of this but still gets a controller.
        if (frame instanceof HTMLIFrameElement && frame.src) {
            const { src } = frame;
            // Only the path counts: `/files/guide.PDF?x=1` is a document, `/view?file=guide.pdf`
            // is not.
            const isDocument = /\.pdf$/i.test(new URL(src).pathname);
            if (isDocument) {
                // Browsers show no document in a frame with limits. The site's files are what their names say.
                if (!site || !getSiteFilePath(src, site.getURL())) {
                    // Leaves before a controller is made, since the frame is no longer part of the
                    // text.
                    return frame.replaceWith(createLink(frame));
                }
                frame.removeAttribute('sandbox');
            }

            const youtubeUrl = CoreUrlUtils.getYoutubeEmbedUrl(src);
            // Older sites have no player of their own.
            const vimeoUrl = site?.isVersionGreaterEqualThan('3.7') ? CoreUrl.getVimeoPlayerUrl(src, site) : undefined;
            // The first match wins. A YouTube address is written into the frame right away, while
            // the other two wait in `getPrivateUrl` until the frame loads. A frame that matches
            // nothing keeps its address.
            if (youtubeUrl) {
                frame.src = youtubeUrl;
            } else if (vimeoUrl) {
                getPrivateUrl = async () => vimeoUrl;
            } else if (site?.containsUrl(src)) {
                // The site's documents come for a key, also where frames have no cookies.
                getPrivateUrl = () =>
                    isDocument
                        ? site.checkAndFixPluginfileURL(src)
                        : CoreIframeUtils.getAutoLoginUrlForIframe(frame, src);
            }

            // Has to come before the private controller is made, which removes `src`. A YouTube
            // frame is judged by its new address.
            if (CoreIframeUtils.shouldDisplayHelpForUrl(frame.src)) {
                addIframeHelp(frame);
            }
        }

        frame.classList.add('core-media-adapt-width');
        const { isEnabled } = this.options;
        if (getPrivateUrl) {
            const controller = new PrivateFrameController(frame as HTMLIFrameElement, isEnabled, getPrivateUrl);
            this.controllers.push(controller);
            this.frames.set(frame, () => void controller.load());
        } else {
            this.controllers.push(new FrameElementController(frame, isEnabled));
            this.frames.set(frame, undefined);
        }
    }
}

/** Without a poster a phone shows an empty box; a moment inside the video makes it draw a picture. */
function fixVideoSrcPlaceholder(element: HTMLElement): void {
    const src = element.getAttribute('src');
    // A fragment of the author's own stays: `clip.mp4` becomes `clip.mp4#t=0.001`, but
    // `clip.mp4#t=30` is left alone.
    if (src && !src.includes('#') && !src.startsWith('data:')) {
        element.setAttribute('src', `${src}#t=0.001`);
    }
}

function createLink({ src, title }: HTMLIFrameElement): HTMLElement {
    // The loop over anchors has already run, so this link gets no directive and keeps the plain
    // address.
    const link = document.createElement('a');
    link.href = src;
    // The query goes first, as it may contain slashes: without a title,
    // `/files/My%20guide.pdf?from=a/b` gives `My guide.pdf`.
    link.textContent = title || CoreTextUtils.decodeURIComponent(src.replace(/[?#].*/, '').replace(/.*\//, ''));

    return link;
}

/**
 * Runs during construction, so the button enters the page together with its frame.
 */
function addIframeHelp(frame: HTMLElement): void {
    const help = document.createElement('div');
    help.classList.add('ion-text-center', 'ion-text-wrap');

    const button = document.createElement('ion-button');
    button.setAttribute('fill', 'clear');
    button.setAttribute('aria-haspopup', 'dialog');
    button.classList.add('core-iframe-help', 'core-button-as-link');
    button.textContent = Translate.instant('core.iframehelp');
    button.addEventListener('click', () => CoreIframeUtils.openIframeHelpModal());

    help.append(button);
    frame.after(help);
}
