import { CoreCanceledError } from '@core/classes/errors/cancelederror';
import { CoreError } from '@core/classes/errors/error';
import { CoreInternalError } from '@core/classes/errors/internalerror';
import { CoreNetworkError } from '@core/classes/errors/networkerror';
import { CoreSilentError } from '@core/classes/errors/silenterror';
import { CoreConstants } from '@core/constants';
import { DatabaseError, DatabaseErrorCode } from '@core/native/database';
import { FileError, FileErrorCode } from '@core/native/file-system';
import { CoreNetwork } from '@core/services/network';
import { Sites } from '@core/services/sites/contract';
import type { CoreLogger } from '@core/singletons/logger';
import { Translate } from '@core/singletons/translate';
import { UNFINISHED_ACCOUNT_ERROR_CODES } from '@core/site-protocol/errors';
import { getErrorMessageFromError } from '@core/utils/error-texts';
import { maskSecrets } from '@core/utils/mask-secrets';
import { isCodeMissing } from '@core/utils/missing-code';
import { isExpiredTokenError } from '@core/utils/site-refusals';
import { CoreTextUtils } from '../text';

const SITE_PLACEHOLDER = 'SITEURLPLACEHOLDER';

/** The text to show for a failure, or null when it is to stay silent. */
export function getErrorMessage(error: unknown, needsTranslate: boolean, debugLogger?: CoreLogger): string | null {
    const html = getErrorHtml(error, needsTranslate, debugLogger);

    return html && CoreTextUtils.decodeHTML(html.message) + html.debugInfo;
}

/** The same as markup, in which escaped words stay words. */
export function getErrorHtml(
    error: unknown,
    needsTranslate: boolean,
    debugLogger?: CoreLogger,
): { message: string; debugInfo: string } | null {
    if (!error && typeof error !== 'string') {
        return null;
    }

    let message: string;
    let debugInfo = '';

    if (typeof error === 'object' && error) {
        const ownMessage = getErrorMessageFromError(error);
        message = ownMessage || JSON.stringify(error);

        if (debugLogger) {
            debugInfo = ownMessage ? getDebugInfo(error) : '';
            debugLogger.error(maskSecrets(`${message}${debugInfo}`));
        }

        if (isSilentError(error)) {
            return null;
        }
    } else {
        message = String(error);
    }

    if (message === CoreConstants.DONT_SHOW_ERROR) {
        return null;
    }

    if (isCodeMissing(error)) {
        message = CoreNetwork.isOnline() ? getMissingCodeText() : Translate.instant('core.networkerrormsg');
    } else if (isDiskFull(error)) {
        message = Translate.instant('core.errordiskfull');
    }

    const isKey = needsTranslate && Translate.instant(message) !== message;
    const shownMessage = isKey ? Translate.instant(message) : maskSecrets(message, message + debugInfo);

    return { message: shownMessage, debugInfo: maskSecrets(debugInfo, message + debugInfo) };
}

/** Asks whether to load the newest version of the app. Only the pages of an account keep drafts. */
export function getMissingCodeText(): string {
    const question = Translate.instant('core.errormissingcode');

    return Sites.getCurrentSite() ? `${question} ${Translate.instant('core.writingiskept')}` : question;
}

/** Whether the app has opened a page for what the site wants first, such as a new password. No alert has to say it too. */
export function isToldByPage(error: unknown): boolean {
    const errorcode = (error as { errorcode?: string } | null)?.errorcode;
    const site = Sites.getCurrentSite();
    const { PASSWORD_CHANGE, POLICY } = UNFINISHED_ACCOUNT_ERROR_CODES;

    return (
        !!site &&
        (errorcode === PASSWORD_CHANGE || errorcode === POLICY || (site.isLoggedOut() && isExpiredTokenError(error)))
    );
}

/**
 * Whether the text of a failure says nothing to those who use the app, such as that of an error in its code. What scripts of
 * plug-ins throw themselves is a plain `Error`, and meant for people.
 */
export function isForDevelopers(error: unknown): boolean {
    if (!(error instanceof Error) || isCodeMissing(error) || isDiskFull(error)) {
        return false;
    }

    return (
        error instanceof CoreInternalError ||
        (!(error instanceof CoreError) && Object.getPrototypeOf(error) !== Error.prototype)
    );
}

/** Whether the device has no room left. People can do something about that. */
export function isDiskFull(error: unknown): boolean {
    return (
        (error instanceof FileError && error.code === FileErrorCode.QUOTA_EXCEEDED) ||
        (error instanceof DatabaseError && error.code === DatabaseErrorCode.QUOTA)
    );
}

export function isCanceledError(error: unknown): error is CoreCanceledError {
    return error instanceof CoreCanceledError;
}

export function isSilentError(error: unknown): error is CoreSilentError {
    return error instanceof CoreSilentError;
}

export function isNetworkError(message?: string | null, error?: unknown): boolean {
    return (
        message === Translate.instant('core.networkerrormsg') ||
        message === Translate.instant('core.fileuploader.errormustbeonlinetoupload') ||
        error instanceof CoreNetworkError
    );
}

export function isSiteUnavailableError(message?: string | null): boolean {
    const text = Translate.instant('core.siteunavailablehelp', { site: SITE_PLACEHOLDER });
    const pattern = CoreTextUtils.escapeForRegex(text).replace(SITE_PLACEHOLDER, '.*');

    return new RegExp(pattern).test(message ?? '');
}

function getDebugInfo(error: { debuginfo?: unknown; backtrace?: unknown }): string {
    const debugInfo = error.debuginfo ? `<br><br>${CoreTextUtils.escapeHTML(String(error.debuginfo), false)}` : '';
    const backtrace = error.backtrace
        ? `<br><br>${CoreTextUtils.replaceNewLines(CoreTextUtils.escapeHTML(String(error.backtrace), false), '<br>')}`
        : '';

    return debugInfo + backtrace;
}
