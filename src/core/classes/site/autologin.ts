import { CoreConstants } from '@core/constants';
import type { InAppBrowserObject } from '@core/native/in-app-browser';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreUtils } from '@core/services/utils/utils';
import { announceBrowser, type OpenInAppOptions } from '@core/services/utils/utils/browser';
import { ignoreErrors } from '@core/utils/promises';
import type { CoreSite } from './site';

interface AutoLoginKey {
    key?: string;
    autologinurl?: string;
}

/** Opens pages of the site in a browser, with the user signed in. */
export class AutoLogin {
    /** When the site issued the last key, in milliseconds. Sites limit how often they issue one. */
    private lastAutoLogin = 0;

    constructor(private readonly site: CoreSite) {}

    async getAutoLoginUrl(url: string, showModal: boolean): Promise<string> {
        if (!this.site.privateToken || !this.site.containsUrl(url) || (await this.isTooEarly())) {
            return url;
        }

        const modal = showModal ? await CoreDomUtils.showModalLoading() : undefined;

        try {
            const { autologinurl, key } = await this.site.write<AutoLoginKey>('tool_mobile_get_autologin_key', {
                privatetoken: this.site.privateToken,
            });

            if (!autologinurl || !key) {
                return url;
            }

            this.lastAutoLogin = this.site.clock.now();

            return `${autologinurl}?userid=${this.site.getUserId()}&key=${key}&urltogo=${encodeURIComponent(url)}`;
        } catch {
            return url;
        } finally {
            void modal?.dismiss();
        }
    }

    async open(
        inApp: boolean,
        url: string,
        options: OpenInAppOptions,
        alertMessage?: string,
    ): Promise<InAppBrowserObject | void> {
        if (alertMessage) {
            // Show the message before requesting the key, which could expire while the user reads.
            await announceBrowser(alertMessage);
            options.showBrowserWarning = false;
        }

        const autoLoginUrl = await this.getAutoLoginUrl(url, true);

        // The address that is opened contains the key, so dialogs show the original one.
        options.originalUrl = url;

        return inApp ? CoreUtils.openInApp(autoLoginUrl, options) : CoreUtils.openInBrowser(autoLoginUrl, options);
    }

    private async isTooEarly(): Promise<boolean> {
        if (!this.lastAutoLogin) {
            return false;
        }

        const interval = await ignoreErrors(
            this.site.getConfig('tool_mobile_autologinmintimebetweenreq'),
            CoreConstants.SECONDS_MINUTE * 6,
        );

        return this.site.clock.now() - this.lastAutoLogin < Number(interval) * 1000;
    }
}
