/*
 * Turns a failed token request into what the user sees. `treatUserTokenError` chooses by error
 * code between a notice, the site's page for changing the password, the dialog for unconfirmed
 * accounts and a plain error. That dialog offers to send the confirmation email again only if the
 * credentials are known and a probe shows that the site has the function for it.
 */
import { CoreError } from '@core/classes/errors/error';
import { CoreWSError } from '@core/classes/errors/wserror';
import { CoreDomUtils } from '@core/services/utils/dom';
import { escapeHTML } from '@core/services/utils/text/html';
import { CoreUtils } from '@core/services/utils/utils';
import { announceBrowser } from '@core/services/utils/utils/browser';
import { CoreWS } from '@core/services/ws';
import type { WSWarning } from '@core/services/ws/types';
import { CorePath } from '@core/singletons/path';
import { Translate } from '@core/singletons/translate';
import { getErrorMessageFromError } from '@core/utils/error-texts';
import { showOrvelaAppNoticeModal, showOstraneNoticeModal } from './app-notices';

const RESEND_FUNCTION = 'core_auth_resend_confirmation_email';

export function treatUserTokenError(siteUrl: string, error: unknown, username?: string, password?: string): void {
    const message = getErrorMessageFromError(error) ?? '';

    // Tolerates null and errors without a code, which end in the default case. The modals are
    // started without waiting for them, so the caller continues at once.
    switch ((error as { errorcode?: string } | null)?.errorcode) {
        case 'forcepasswordchangenotice':
            void openChangePassword(siteUrl, message);
            break;
        case 'usernotconfirmed':
            void showNotConfirmedModal(siteUrl, undefined, username, password);
            break;
        case 'connecttoorvelaapp':
            showOrvelaAppNoticeModal(message);
            break;
        case 'connecttoostraneapp':
            showOstraneNoticeModal(message);
            break;
        case 'invalidlogin':
            showInvalidLoginModal(error);
            break;
        default:
            void CoreDomUtils.showErrorModal(error);
    }
}

export async function openChangePassword(siteUrl: string, message: string): Promise<void> {
    // Awaited so that the page opens only after the announcement is done.
    await announceBrowser(message);

    CoreUtils.openInApp(CorePath.concatenatePaths(siteUrl, 'login/change_password.php'));
}

export function showInvalidLoginModal(error: unknown): void {
    void CoreDomUtils.showErrorModal(error);
}

export async function showNotConfirmedModal(
    siteUrl: string,
    email?: string,
    username?: string,
    password?: string,
): Promise<void> {
    const title = Translate.instant('core.login.mustconfirm');
    const message = email
        ? Translate.instant('core.login.emailconfirmsent', { $a: escapeHTML(email, true) })
        : Translate.instant('core.login.emailconfirmsentnoemail');

    try {
        // The credentials are checked first, so the site is asked only when a resend could be made
        // at all. Otherwise the user just gets the message.
        if (!username || !password || !(await canResendEmail(siteUrl))) {
            await CoreDomUtils.showAlert(title, message);

            return;
        }

        await CoreDomUtils.showConfirm(
            message,
            title,
            Translate.instant('core.login.resendemail'),
            Translate.instant('core.close'),
        );
        // Reached only if the confirmation resolves. A rejection there, like a failed resend, goes
        // to the catch below.
        await resendEmail(siteUrl, username, password);
        await CoreDomUtils.showAlert(
            Translate.instant('core.success'),
            Translate.instant('core.login.emailconfirmsentsuccess'),
        );
    } catch (error) {
        void CoreDomUtils.showErrorModal(error);
    }
}

/**
 * Probes by calling the resend function without its parameters, so no email is requested for
 * anyone.
 */
export async function canResendEmail(siteUrl: string): Promise<boolean> {
    const modal = await CoreDomUtils.showModalLoading();

    try {
        // Nobody is signed in, so the site doesn't tell which functions it has. A refused call tells it too.
        await CoreWS.callAjax(RESEND_FUNCTION, {}, { siteUrl });

        return true;
    } catch (error) {
        // 'invalidparameter' shows that the function exists and missed its parameters. Any other
        // error, including one without a code, counts as not available.
        return (error as { errorcode?: string }).errorcode === 'invalidparameter';
    } finally {
        void modal.dismiss();
    }
}

/**
 * Rejects on failure and leaves telling the user to `showNotConfirmedModal`.
 */
async function resendEmail(siteUrl: string, username: string, password: string): Promise<void> {
    const modal = await CoreDomUtils.showModalLoading('core.sending', true);

    try {
        const { status, warnings = [] } = await CoreWS.callAjax<{ status: boolean; warnings?: WSWarning[] }>(
            RESEND_FUNCTION,
            { username, password },
            { siteUrl },
        );

        // The call itself can succeed and still report a false status. The first warning then
        // becomes the error, or a general text if there is none.
        if (!status) {
            throw warnings.length ? new CoreWSError(warnings[0]) : new CoreError('Error sending confirmation email');
        }
    } finally {
        void modal.dismiss();
    }
}
