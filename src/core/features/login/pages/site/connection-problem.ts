/*
 * Builds one alert from whatever error comes in: title, text and buttons are chosen by the error's
 * class and its support config. Technical details, if there are any, are filled in after the alert
 * exists, because they need an element inside it.
 */
import { CoreLoginError } from '@core/classes/errors/loginerror';
import { CoreSiteError } from '@core/classes/errors/siteerror';
import { CoreUserGuestSupportConfig } from '@core/classes/support/guest-support-config';
import { CoreErrorInfoComponent } from '@core/components/error-info/error-info';
import { CoreUserSupport } from '@core/features/user/services/support';
import { type AlertButton, CoreDomUtils } from '@core/services/utils/dom';
import { Translate } from '@core/singletons/translate';

/** Tells why the app can't use a site, with a way to the site's support or to the app's own help. */
export async function showConnectionProblem(error: unknown, showHelp: () => void): Promise<void> {
    // Other kinds of error leave all three undefined, which leads to the help button and an alert
    // without details.
    const { supportConfig, errorDetails, errorcode } =
        error instanceof CoreSiteError ? error : ({} as Partial<CoreSiteError>);
    const title = (error instanceof CoreLoginError && error.title) || Translate.instant('core.cannotconnect');
    // The hint about a site that wasn't found appears only when there is neither a message nor
    // details; with details alone the text stays empty.
    const text =
        CoreDomUtils.getErrorMessage(error) || (errorDetails ? '' : Translate.instant('core.sitenotfoundhelp'));
    const buttons: AlertButton[] = [{ text: Translate.instant('core.tryagain'), role: 'cancel' }];

    if (supportConfig?.canContactSupport()) {
        buttons.push({
            text: Translate.instant('core.contactsupport'),
            // Code 'x1' with details 'Why' gives 'Error: x1', an empty line and then 'Why'.
            handler: () =>
                void CoreUserSupport.contact({
                    supportConfig,
                    subject: Translate.instant('core.cannotconnect'),
                    message: `Error: ${errorcode ?? ''}\n\n${errorDetails ?? ''}`,
                }),
        });
    } else if (!(supportConfig instanceof CoreUserGuestSupportConfig)) {
        // Nobody has answered: the address may be wrong.
        buttons.push({
            text: Translate.instant('core.needhelp'),
            cssClass: 'core-login-need-help',
            handler: showHelp,
        });
    }

    const alert = await CoreDomUtils.showAlertWithOptions({
        header: title,
        message: errorDetails ? `<p>${text}</p><div class="core-error-info-container"></div>` : text,
        buttons,
    });
    // The container is part of the message only when there are details, so without them the search
    // is skipped.
    const container = errorDetails && alert.querySelector('.core-error-info-container');

    if (container) {
        container.innerHTML = CoreErrorInfoComponent.render(errorDetails, errorcode);
    }
}
