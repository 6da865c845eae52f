import { CoreCanceledError } from '../classes/errors/cancelederror';
import { Translate } from './translate';

const DONT_ASK_SETTING = 'dont_ask_before_browser';

/** Opens what a page or a frame wants to show in another window. */
export class CoreWindow {
    /** Opens an address inside the app, with an app of the device, or in the browser. */
    static async open(url: string, name?: string): Promise<void> {
        const [{ CoreSites }, { CoreUrlUtils }, { CoreUtils }, { CoreContentLinksHelper }] = await Promise.all([
            import('../services/sites'),
            import('../services/utils/url'),
            import('../services/utils/utils'),
            import('../features/contentlinks/services/contentlinks-helper'),
        ]);

        if (CoreUrlUtils.isLocalFileUrl(url)) {
            await CoreUtils.openFile(url);

            return;
        }
        if (name !== '_system' && (await CoreContentLinksHelper.handleLink(url, undefined, true, true))) {
            return;
        }

        const site = CoreSites.getCurrentSite();
        await (site ? site.openInBrowserWithAutoLogin(url) : CoreUtils.openInBrowser(url));
    }

    /** Asks before the browser opens, unless the user doesn't want to be asked any more. Rejects when the user cancels. */
    static async confirmOpenBrowserIfNeeded(url: string): Promise<void> {
        const [{ CoreConfig }, { CoreDomUtils }, { CoreTextUtils }] = await Promise.all([
            import('../services/config'),
            import('../services/utils/dom'),
            import('../services/utils/text'),
        ]);

        if (await CoreConfig.get<number>(DONT_ASK_SETTING, 0)) {
            return;
        }

        const dontAskAgain = await CoreDomUtils.showPrompt(
            Translate.instant('core.confirmopeninbrowser', { $a: CoreTextUtils.escapeHTML(url) }),
            undefined,
            Translate.instant('core.dontshowagain'),
            'checkbox',
            { okText: Translate.instant('core.openinbrowser') },
        ).catch(() => {
            throw new CoreCanceledError();
        });
        if (dontAskAgain) {
            await CoreConfig.set(DONT_ASK_SETTING, 1);
        }
    }
}
