import { Injectable } from '@angular/core';
import type { FrameElement } from '@core/classes/element-controllers/frame-element-controller';
import { makeSingleton } from '@core/singletons/singletons';
import { AutoLoginGate } from './iframe/auto-login';
import * as ios from './iframe/ios';
import { OfflineFrames } from './iframe/offline';
import { type ClickedLink, openWindow } from './iframe/windows';
import { CoreUrlUtils } from './url';

/** Makes the pages that are embedded in the app behave: without a connection, with links and with new windows. */
@Injectable({ providedIn: 'root' })
export class CoreIframeUtilsProvider {
    protected readonly autoLogin = new AutoLoginGate();
    protected readonly offlineFrames = new OfflineFrames();

    /**
     * Looks after a frame now and whenever it has loaded.
     *
     * @param reload Loads the page once the connection is back, where its old address doesn't do: one that signs somebody in
     * works once.
     */
    treatFrame(element: FrameElement | null | undefined, reload?: () => void): void {
        if (element) {
            this.checkOnlineFrameInOffline(element, reload);
            element.addEventListener('load', () => this.checkOnlineFrameInOffline(element, reload));
        }
    }

    /** Hides a frame that needs a connection as long as there is none. Tells whether it is hidden now. */
    checkOnlineFrameInOffline(element: FrameElement, reload?: () => void): boolean {
        return this.offlineFrames.check(element, reload);
    }

    /** Puts a warning in the place of a frame, or a button when the app can show its page itself. */
    addOfflineWarning(element: FrameElement, src: string): Promise<void> {
        return this.offlineFrames.addWarning(element, src);
    }

    /** The address to load so that the user is signed in. Of frames that ask together, only the first gets one. */
    getAutoLoginUrlForIframe(iframe: HTMLIFrameElement, url: string): Promise<string> {
        return this.autoLogin.getUrl(iframe, url);
    }

    /** Opens a window that a frame asked for. The address must be complete. */
    windowOpen(url: string, name = ''): Promise<void> {
        return openWindow(url, name);
    }

    /** Opens a link that leads out of a frame. */
    linkClicked({ href, target = '' }: ClickedLink): void {
        void this.windowOpen(href, target === '_self' ? '' : target);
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
