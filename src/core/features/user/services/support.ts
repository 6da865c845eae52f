import { Injectable } from '@angular/core';
import { CoreError } from '@core/classes/errors/error';
import { CoreUserAuthenticatedSupportConfig } from '@core/classes/support/authenticated-support-config';
import type { CoreUserSupportConfig } from '@core/classes/support/support-config';
import { CoreSites } from '@core/services/sites';
import { type AlertButton, CoreDomUtils } from '@core/services/utils/dom';
import { CoreUrlUtils } from '@core/services/utils/url';
import { CoreUtils } from '@core/services/utils/utils';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';

export interface SupportContactOptions {
    /** That of the current site's user unless given. */
    supportConfig?: CoreUserSupportConfig;
    subject?: string;
    message?: string;
}

/** Helps people, and lets them write to the support of their site. */
@Injectable({ providedIn: 'root' })
export class CoreUserSupportService {
    /** Opens the site's support page. Subject and message go along for its form. */
    async contact(options: SupportContactOptions = {}): Promise<void> {
        const supportConfig = options.supportConfig ?? CoreUserAuthenticatedSupportConfig.forCurrentSite();
        const page = supportConfig.getSupportPageUrl();

        // The address can come from a site where nobody has signed in.
        if (!CoreUrlUtils.isHttpURL(page)) {
            throw new CoreError(Translate.instant('core.unexpectederror'));
        }

        const url = addParameters(page, {
            subject: options.subject,
            message: options.message,
            lang: supportConfig.getSupportPageLang(),
        });
        const site = CoreSites.isLoggedIn() ? CoreSites.getCurrentSite() : undefined;

        if (site?.containsUrl(url)) {
            await site.openInAppWithAutoLogin(url);
        } else {
            CoreUtils.openInApp(url);
        }
    }

    /** Shows a text that helps, and the way to the site's support where there is one. */
    async showHelp(helpText: string, subject: string, supportConfig?: CoreUserSupportConfig): Promise<void> {
        const buttons: AlertButton[] = [{ text: Translate.instant('core.close'), role: 'cancel' }];

        if (supportConfig?.canContactSupport()) {
            buttons.push({
                text: Translate.instant('core.contactsupport'),
                handler: () => void this.contact({ supportConfig, subject }),
            });
        }

        await CoreDomUtils.showAlertWithOptions({
            header: Translate.instant('core.needhelp'),
            message: helpText,
            buttons,
        });
    }
}

export const CoreUserSupport = makeSingleton(CoreUserSupportService);

function addParameters(page: string, parameters: Record<string, string | null | undefined>): string {
    const url = new URL(page);

    for (const [name, value] of Object.entries(parameters)) {
        if (value) {
            url.searchParams.set(name, value);
        }
    }

    return url.href;
}
