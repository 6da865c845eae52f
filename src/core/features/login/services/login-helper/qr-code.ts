/*
 * Decides where scanning a QR code is offered, explains where to find the code, and acts on what
 * was scanned. `scanQR` passes any text it gets to `openAppAddress`, which either handles it as an
 * address of the app or shows an error. Both display checks need a device that can scan, whatever
 * the configuration says.
 */
import { CoreSiteQRCodeType } from '@core/classes/site/types';
import { CoreConstants } from '@core/constants';
import { getFixedSites } from '@core/services/sites/fixed-sites';
import { CoreCustomURLSchemes, type CoreCustomURLSchemesHandleError } from '@core/services/urlschemes';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTextUtils } from '@core/services/utils/text';
import { CoreUrlUtils } from '@core/services/utils/url';
import { CoreUtils } from '@core/services/utils/utils';
import { Translate } from '@core/singletons/translate';

export const IMAGE_HTML = '<img class="core-login-qr-code-help" src="assets/img/login/where-is-qr-code.svg">';

export function displayQRInSiteScreen(): boolean {
    // Only a missing setting falls back to true; an explicit false is kept.
    return CoreUtils.canScanQR() && (CoreConstants.CONFIG.displayqronsitescreen ?? true);
}

export async function displayQRInCredentialsScreen(
    qrCodeType: number | string = CoreSiteQRCodeType.QR_CODE_LOGIN,
): Promise<boolean> {
    if (!CoreUtils.canScanQR()) {
        return false;
    }

    // The setting wins if present, even when it is false. The fixed sites are looked up only
    // without it, and then exactly one site is needed.
    const isOffered = CoreConstants.CONFIG.displayqroncredentialscreen ?? (await getFixedSites()).length === 1;

    // The type can arrive as a string, so it is converted before the strict comparison.
    return isOffered && Number(qrCodeType) === CoreSiteQRCodeType.QR_CODE_LOGIN;
}

export async function showScanQRInstructions(): Promise<void> {
    await CoreDomUtils.showConfirm(
        Translate.instant('core.login.faqwhereisqrcodeanswer', { $image: IMAGE_HTML }),
        Translate.instant('core.login.faqwhereisqrcode'),
        Translate.instant('core.next'),
    );
}

export async function scanQR(): Promise<void> {
    const text = await CoreUtils.scanQR();

    // Nothing happens when the scan yields no text.
    if (text) {
        await openAppAddress(text);
    }
}

/** Acts on an address of the app's scheme. Tells the user what is wrong with any other text. */
export async function openAppAddress(text: string): Promise<void> {
    if (CoreCustomURLSchemes.isCustomURL(text)) {
        try {
            await CoreCustomURLSchemes.handleCustomURL(text);
        } catch (error) {
            CoreCustomURLSchemes.treatHandleCustomURLError(error as CoreCustomURLSchemesHandleError);
        }

        return;
    }

    const scheme = CoreUrlUtils.getUrlProtocol(text);
    // Text starting with `ftp:` is reported as having an invalid scheme. A web address, or text
    // without a scheme, gets the message for QR codes instead.
    const isForeign = scheme && scheme !== 'http' && scheme !== 'https';

    void CoreDomUtils.showErrorModal(
        isForeign
            ? Translate.instant('core.errorurlschemeinvalidscheme', { $a: CoreTextUtils.escapeHTML(text) })
            : Translate.instant('core.login.errorqrnoscheme'),
    );
}
