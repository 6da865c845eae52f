import { CoreError } from '@core/classes/errors/error';
import { CoreConstants } from '@core/constants';
import { InAppBrowser, type InAppBrowserObject, type InAppBrowserSettings } from '@core/native/in-app-browser';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { CorePlatform } from '@core/services/platform';
import { NgZone } from '@core/singletons/angular';
import { CoreColors } from '@core/singletons/colors';
import { CoreEvents } from '@core/singletons/events';
import { Translate } from '@core/singletons/translate';
import { CoreWindow } from '@core/singletons/window';
import { CoreDomUtils } from '../dom';
import { CoreUrlUtils } from '../url';

export interface OpenBrowserOptions {
    /** Whether the user is asked before leaving the app. By default, yes. */
    showBrowserWarning?: boolean;

    /** The URL to show and log in place of the one that is opened, for instance without its sign-in key. */
    originalUrl?: string;

    /** Does the same when there is no original URL. */
    browserWarningUrl?: string;
}

export type OpenInAppOptions = OpenBrowserOptions & InAppBrowserSettings;

/** Milliseconds that a phone shows why a browser opens. */
const NOTICE_DURATION = 3000;

/**
 * Tells why a browser is about to open, and resolves when it can. A phone goes on by itself. Desktop browsers block windows
 * that no click has opened.
 */
export async function announceBrowser(message: string): Promise<void> {
    const header = Translate.instant('core.notice');
    const alert = await (CorePlatform.isMobile()
        ? CoreDomUtils.showAlert(header, message, undefined, NOTICE_DURATION)
        : CoreDomUtils.showAlert(header, message, Translate.instant('core.openinbrowser')));

    await alert.onDidDismiss();
}

export async function openInBrowser(url: string, options: OpenBrowserOptions): Promise<void> {
    checkRunsNoScript(url);

    const shownUrl = getShownUrl(url, options);

    if (options.showBrowserWarning ?? true) {
        try {
            await CoreWindow.confirmOpenBrowserIfNeeded(shownUrl);
        } catch {
            return;
        }
    }

    if (!CorePlatform.isMobile() && navigator.userActivation && !navigator.userActivation.isActive) {
        // The site took long to tell the address, and the tap doesn't count any more.
        await announceBrowser(Translate.instant('core.pageisready'));
    }

    void CoreAnalytics.logEvent({ type: CoreAnalyticsEventType.OPEN_LINK, link: shownUrl });
    window.open(url, '_system', 'noopener');
}

export function openInApp(url: string, options: OpenInAppOptions): InAppBrowserObject {
    checkRunsNoScript(url);

    const { showBrowserWarning, originalUrl, browserWarningUrl, ...settings } = options;
    const browser = InAppBrowser.create(url, '_blank', setInAppBrowserToolbarColors(settings));

    browser.on('loadstart').subscribe(({ url: pageUrl }) => {
        if (pageUrl) {
            NgZone.run(() => CoreEvents.trigger(CoreEvents.IAB_LOAD_START, { url: pageUrl, browser }));
        }
    });
    browser.on('exit').subscribe(() => NgZone.run(() => CoreEvents.trigger(CoreEvents.IAB_EXIT)));

    void CoreAnalytics.logEvent({
        type: CoreAnalyticsEventType.OPEN_LINK,
        link: getShownUrl(url, { originalUrl, browserWarningUrl }),
    });

    return browser;
}

export function setInAppBrowserToolbarColors(options: InAppBrowserSettings): InAppBrowserSettings {
    if (options.toolbarcolor) {
        return options;
    }

    const { iabToolbarColors } = CoreConstants.CONFIG;
    const { background, text } =
        iabToolbarColors === 'auto'
            ? { background: CoreColors.getToolbarBackgroundColor(), text: undefined }
            : (iabToolbarColors ?? {});

    if (!background) {
        // iOS shows the location bar transparent by default.
        return Object.assign(options, { locationcolor: '#000000' });
    }

    const textColor = text ?? (CoreColors.isWhiteContrastingBetter(background) ? '#ffffff' : '#000000');

    return Object.assign(options, {
        toolbarcolor: background,
        locationcolor: background,
        closebuttoncolor: textColor,
        navigationbuttoncolor: textColor,
        locationtextcolor: textColor,
    });
}

function getShownUrl(url: string, options: OpenBrowserOptions): string {
    return CoreUrlUtils.unfixPluginfileURL(options.originalUrl ?? options.browserWarningUrl ?? url);
}

/** A browser runs the script of these URLs as the app's own. */
function checkRunsNoScript(url: string): void {
    if (/^(javascript|data|vbscript):/i.test(url.replace(/[\u0000-\u0020]/g, ''))) {
        throw new CoreError('This address holds a script and was not opened.');
    }
}
