/*
 * Asks for the return address in an alert on platforms that aren't mobile, and passes a valid one
 * to `openAppAddress`. The promise resolves once the alert has closed, which a button or a LOGIN
 * event can bring about; it doesn't tell which, nor whether the login worked.
 */
import { CoreConstants } from '@core/constants';
import { CorePlatform } from '@core/services/platform';
import { CoreCustomURLSchemes } from '@core/services/urlschemes';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreEvents } from '@core/singletons/events';
import { Translate } from '@core/singletons/translate';
import { openAppAddress } from './qr-code';

/**
 * A phone hands the address that ends a sign-in in the browser to the app. Desktop browsers can't do that for a page: there
 * the user copies it.
 */
export async function askForReturnAddress(): Promise<void> {
    if (CorePlatform.isMobile()) {
        return;
    }

    const alert = await CoreDomUtils.showAlertWithOptions({
        header: Translate.instant('core.login.returnaddress'),
        message: Translate.instant('core.login.returnaddresshelp'),
        backdropDismiss: false,
        inputs: [
            { name: 'address', type: 'url', placeholder: Translate.instant('core.login.returnaddressplaceholder') },
        ],
        buttons: [
            { text: Translate.instant('core.cancel'), role: 'cancel' },
            {
                text: Translate.instant('core.login.login'),
                // The handler's return value decides whether Ionic closes the alert: true closes
                // it, false leaves it open.
                handler: ({ address }: { address: string }) => {
                    const url = address.trim();

                    if (CoreCustomURLSchemes.isCustomURL(url)) {
                        // Not awaited, so the alert closes while the address is still being
                        // handled. Errors from handling it are reported by `openAppAddress`
                        // itself.
                        void openAppAddress(url);

                        return true;
                    }

                    // Changes the open alert in place, so the user can correct the address after
                    // reading which scheme it must start with.
                    alert.message = Translate.instant('core.login.returnaddressinvalid', {
                        $a: `${CoreConstants.CONFIG.customurlscheme}://`,
                    });

                    return false;
                },
            },
        ],
    });
    const login = CoreEvents.once(CoreEvents.LOGIN, () => void alert.dismiss());

    await alert.onDidDismiss();
    // After a cancel the listener is still registered and would otherwise stay until the next
    // login.
    login.off();
}
