import { Injectable } from '@angular/core';
import type { FrameElement } from '@core/classes/element-controllers/frame-element-controller';
import { NgZone } from '@core/singletons/angular';
import { makeSingleton } from '@core/singletons/singletons';
import { AutoLoginGate } from './iframe/auto-login';
import { type FrameContents, getContents } from './iframe/elements';
import * as ios from './iframe/ios';
import { type ClickedLink, LinkListeners, openLink } from './iframe/links';
import { OfflineFrames } from './iframe/offline';
import { Frames } from './iframe/treatment';
import { openWindow } from './iframe/windows';
import { CoreUrlUtils } from './url';

/** Makes the pages that are embedded in the app behave: without a connection, with links and with new windows. */
@Injectable({ providedIn: 'root' })
export class CoreIframeUtilsProvider {
    /** Kinds of elements that hold a document of their own. */
    static readonly FRAME_TAGS = ['iframe', 'frame', 'object', 'embed'];

    protected readonly autoLogin = new AutoLoginGate();
    protected readonly offlineFrames = new OfflineFrames();
    protected readonly linkListeners = new LinkListeners((link, frame, event) => this.linkClicked(link, frame, event));
    protected readonly frames = new Frames(this);

    /**
     * Prepares a frame now and whenever it has loaded.
     *
     * @param isSubframe Whether it lies inside another frame, where the app's styles don't reach.
     */
    treatFrame(element: FrameElement | null | undefined, isSubframe = false): void {
        if (element) {
            this.frames.treat(element, isSubframe);
        }
    }

    /** Hides a frame that needs a connection as long as there is none. Tells whether it is hidden now. */
    checkOnlineFrameInOffline(element: FrameElement, isSubframe = false): boolean {
        return this.offlineFrames.check(element, isSubframe);
    }

    /** Puts a warning in the place of a frame, or a button when the app can show its page itself. */
    addOfflineWarning(element: FrameElement, src: string, isSubframe = false): Promise<void> {
        return this.offlineFrames.addWarning(element, src, isSubframe);
    }

    /** The address to load so that the user is signed in. Of frames that ask together, only the first gets one. */
    getAutoLoginUrlForIframe(iframe: HTMLIFrameElement, url: string): Promise<string> {
        return this.autoLogin.getUrl(iframe, url);
    }

    /** What the app can reach of a frame: nothing, unless it shows a file of the device. */
    getContentWindowAndDocument(element: FrameElement): FrameContents {
        return getContents(element);
    }

    /** Has a frame, and those inside it, open windows through the app. */
    redefineWindowOpen(element: FrameElement, contentWindow: Window | null, contentDocument: Document | null): void {
        if (contentWindow) {
            contentWindow.open = (url = '', name = '') => {
                // The frame's code runs outside the app's zone.
                NgZone.run(() => void this.windowOpen(String(url), name, element));

                return null;
            };
        }

        const tags = CoreIframeUtilsProvider.FRAME_TAGS.join();
        contentDocument?.body
            ?.querySelectorAll<FrameElement>(tags)
            .forEach(subElement => this.treatFrame(subElement, true));
    }

    /** Has the links of a frame open through the app where they lead out of it. */
    treatFrameLinks(element: FrameElement, contentDocument: Document | null): void {
        if (contentDocument) {
            this.linkListeners.add(element, contentDocument);
        }
    }

    /** Opens a window that a frame asked for. Without the frame, the address must be complete. */
    windowOpen(url: string, name = '', element?: FrameElement): Promise<void> {
        return openWindow(url, name, element);
    }

    /** Opens a link of a frame, unless it leads to another page of the same package. */
    linkClicked(link: Element | ClickedLink, element?: FrameElement, event?: Event): void {
        openLink(link, element, event);
    }

    // iOS.

    /** Has the web view run a script in all frames, and listens to what it reports. */
    injectiOSScripts(window: ios.WebViewWindow): void {
        ios.injectScripts(window);
        window.addEventListener('message', event => this.handleIframeMessage(event));
    }

    /** Does what the script in a frame of the app asks for. */
    handleIframeMessage(event: MessageEvent): void {
        const message = ios.readMessage(event);

        if (message?.action === 'window_open') {
            void this.windowOpen(message.url, message.name);
        } else if (message?.action === 'link_clicked') {
            this.linkClicked(message.link);
        }
    }

    /** Makes the web view accept the cookies of a page. */
    fixIframeCookies(url: string): Promise<void> {
        return ios.fixCookies(url);
    }

    /** Explains how to allow cookies. */
    openIframeHelpModal(): void {
        ios.openHelp();
    }

    /** Whether this device may keep embedded pages from using their cookies. */
    shouldDisplayHelp(): boolean {
        return ios.isHelpNeeded();
    }

    /** The same for one page. */
    shouldDisplayHelpForUrl(url: string): boolean {
        return this.shouldDisplayHelp() && CoreUrlUtils.isHttpURL(url) && !CoreUrlUtils.isLocalFileUrl(url);
    }
}

export const CoreIframeUtils = makeSingleton(CoreIframeUtilsProvider);
