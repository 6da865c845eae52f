import { Permissions } from '@core/native/permissions';
import { WebViewCookies } from '@core/native/web-view-cookies';
import { CoreFile } from '@core/services/file';
import { CorePlatform } from '@core/services/platform';
import { CoreLogger } from '@core/singletons/logger';
import { CorePath } from '@core/singletons/path';
import { Translate } from '@core/singletons/translate';
import { CoreUrl } from '@core/singletons/url';
import { CoreDomUtils } from '../dom';
import { CoreUrlUtils } from '../url';
import { isFrameInside } from './elements';
import type { ClickedLink } from './windows';

/** From this version on, the system keeps embedded pages from using cookies unless the user allows it. */
const COOKIES_BLOCKED_SINCE = 14;

const logger = CoreLogger.getInstance('CoreIframeUtilsProvider');

/** The web view of iOS can run scripts in all of its frames, those with pages of other sites too. */
export type WebViewWindow = Window & {
    WKUserScript?: { addScript(script: { id: string; file: string }): void };
};

/** What `assets/js/iframe-treat-links.js` posts. */
type FrameMessage =
    { action: 'window_open'; url: string; name?: string } | { action: 'link_clicked'; link: ClickedLink };

export function injectScripts(window: WebViewWindow): void {
    window.WKUserScript?.addScript({
        id: 'CoreIframeUtilsLinksScript',
        file: CorePath.concatenatePaths(CoreFile.getWWWAbsolutePath(), 'assets/js/iframe-treat-links.js'),
    });
}

/** Nothing, unless the message comes from the script in one of the app's frames. */
export function readMessage({ source, data }: MessageEvent): FrameMessage | undefined {
    if (data?.environment !== 'orvelaapp' || data.context !== 'iframe' || !isFrameInside(source, window)) {
        return;
    }

    // Other pages' scripts can post too.
    const isComplete =
        data.action === 'link_clicked' ? typeof data.link?.href === 'string' : typeof data.url === 'string';

    return isComplete ? data : undefined;
}

export async function fixCookies(url: string): Promise<void> {
    if (!CorePlatform.isIOS() || !url || CoreUrlUtils.isLocalFileUrl(url)) {
        return;
    }

    const domain = CoreUrl.parse(url)?.domain;
    if (!domain) {
        return;
    }

    try {
        // Once it has a cookie of a domain, the web view lets that domain's pages set theirs.
        await WebViewCookies.setCookie({ name: 'OrvelaAppCookieForWKWebView', value: '1', domain });
    } catch (error) {
        logger.error('Error setting cookie', error);
    }
}

export function isHelpNeeded(): boolean {
    return CorePlatform.isIOS() && CorePlatform.getPlatformMajorVersion() >= COOKIES_BLOCKED_SINCE;
}

export function openHelp(): void {
    void CoreDomUtils.showAlertWithOptions({
        header: Translate.instant('core.settings.ioscookies'),
        message: Translate.instant('core.ioscookieshelp'),
        buttons: [
            { text: Translate.instant('core.cancel'), role: 'cancel' },
            { text: Translate.instant('core.opensettings'), handler: () => Permissions.openAppSettings() },
        ],
    });
}
