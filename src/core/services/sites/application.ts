/*
 * Compares the minimum version in a site's public configuration with the app's own, and refuses
 * the site when the app is older. The caller gets the rejection at once, while the dialog runs on
 * by itself. When that closes, whichever button was pressed, the session that was current at the
 * time of the check is ended.
 */
import { CoreSilentError } from '@core/classes/errors/silenterror';
import type { SitePublicConfig } from '@core/classes/site/types';
import { CoreConstants } from '@core/constants';
import { CoreApp } from '@core/services/app';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreUtils } from '@core/services/utils/utils';
import { Translate } from '@core/singletons/translate';
import { convertVersionName } from '@core/utils/releases';
import type { SiteSession } from './session';

/** Rejects when the site wants a newer app, and tells the user, whose session ends when the dialog is closed. */
export async function checkRequiredMinimumVersion(session: SiteSession, config?: SitePublicConfig): Promise<void> {
    const minimum = config?.tool_mobile_minimumversion;

    // The negated comparison also lets a minimum pass that can't be compared, since any comparison
    // with NaN is false. With app 4.3.0, a minimum of 4.3.1 goes on to the dialog.
    if (!minimum || !(convertVersionName(minimum) > convertVersionName(CoreConstants.CONFIG.versionname))) {
        return;
    }

    // Read before the dialog opens, because another account may be the current one by the time it
    // closes.
    const siteId = session.currentSite?.getId();

    void askForUpdate(config, minimum, !!siteId).then(() => {
        if (siteId) {
            void session.end(siteId);
        }
    });

    throw new CoreSilentError('Current app version is lower than required version.');
}

/** Resolves once the dialog is closed. */
async function askForUpdate(config: SitePublicConfig, minimum: string, isSignedIn: boolean): Promise<void> {
    const title = Translate.instant('core.updaterequired');
    const message = Translate.instant('core.updaterequireddesc', { $a: minimum });
    const downloadUrl = getDownloadUrl(config);

    // With nothing to download, the dialog only informs, and its dismissal is what the end of the
    // session waits for.
    if (!downloadUrl) {
        const alert = await CoreDomUtils.showAlert(title, message);
        await alert.onWillDismiss();

        return;
    }

    // Declining rejects the confirmation. Returning normally here lets the caller's follow-up end
    // the session in that case, too.
    try {
        await CoreDomUtils.showConfirm(
            message,
            title,
            Translate.instant('core.download'),
            Translate.instant(isSignedIn ? 'core.mainmenu.logout' : 'core.cancel'),
        );
    } catch {
        return;
    }

    void CoreUtils.openInBrowser(downloadUrl, { showBrowserWarning: false });
}

function getDownloadUrl(config: SitePublicConfig): string | undefined {
    const { appstores } = CoreConstants.CONFIG;

    return CoreApp.getAppStoreUrl({
        android: config.tool_mobile_androidappid,
        ios: config.tool_mobile_iosappid,
        // A site that names no page leaves this app's own place in the store.
        mobile:
            config.tool_mobile_setuplink || CoreApp.getAppStoreUrl({ android: appstores.android, ios: appstores.ios }),
        default: config.tool_mobile_setuplink,
    });
}
