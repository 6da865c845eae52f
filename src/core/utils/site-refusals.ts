import { CoreGoneError } from '@core/classes/errors/goneerror';
import { CoreHttpError } from '@core/classes/errors/httperror';
import { CoreNetworkError } from '@core/classes/errors/networkerror';
import { CoreSiteError } from '@core/classes/errors/siteerror';
import { CoreWSError } from '@core/classes/errors/wserror';
import {
    ACCESS_ERROR_CODE,
    ACCOUNT_OR_SITE_STATE_ERROR_CODES,
    INVALID_TOKEN_ERROR_CODE,
    isRefusal,
    MISSING_RECORD_ERROR_CODE,
} from '@core/site-protocol/errors';
import { Translate } from '@core/singletons/translate';
import { getErrorMessageFromError } from './error-texts';

interface SiteFailure {
    errorcode?: string;
    warningcode?: string;
    status?: number;
    message?: string;
}

export function isExpiredTokenError(error: unknown): boolean {
    const { errorcode, message } = (error ?? {}) as SiteFailure;

    return (
        errorcode === INVALID_TOKEN_ERROR_CODE ||
        (errorcode === ACCESS_ERROR_CODE && /invalid token/i.test(message ?? ''))
    );
}

/** Whether the site refused the request itself, so that sending it again would not help. */
export function isWebServiceError(error: unknown): boolean {
    if (!error) {
        return false;
    }

    // Error classes declare these members whether or not they have a value.
    const { errorcode, warningcode, status } = error as SiteFailure;

    return (
        warningcode !== undefined ||
        (errorcode !== undefined &&
            !ACCOUNT_OR_SITE_STATE_ERROR_CODES.includes(errorcode) &&
            !isExpiredTokenError(error)) ||
        (status ?? 0) >= 400
    );
}

/** Whether the site has refused what was sent for its content. Only then may it be dropped. */
export function isRefusedBySite(error: unknown): boolean {
    return error instanceof CoreWSError && isRefusal(error);
}

/** Whether the site has it no more: somebody else has deleted it, or the receipt of a deletion got lost. */
export function isGoneFromSite(error: unknown): boolean {
    return (
        error instanceof CoreGoneError ||
        (error instanceof CoreWSError && error.errorcode === MISSING_RECORD_ERROR_CODE)
    );
}

/** Whether nothing was said about the request itself: the site can't be reached, or has trouble of its own. */
export function isPassingTrouble(error: unknown): boolean {
    return (
        error instanceof CoreNetworkError ||
        error instanceof CoreHttpError ||
        error instanceof CoreSiteError ||
        (error instanceof CoreWSError && !isRefusal(error))
    );
}

/** Whether the site lets the user read something. Rejects when it can't be asked now: nobody should take that for a no. */
export async function isAllowedBySite(reading: Promise<unknown>): Promise<boolean> {
    try {
        await reading;

        return true;
    } catch (error) {
        if (isPassingTrouble(error)) {
            throw error;
        }

        return false;
    }
}

/** Resolves with nothing when the site refuses it, and rejects when it can't be asked now. */
export async function ignoreRefusal<Answer>(answer?: Promise<Answer>): Promise<Answer | undefined> {
    try {
        return await answer;
    } catch (error) {
        if (isRefusedBySite(error) || isGoneFromSite(error)) {
            return undefined;
        }

        throw error;
    }
}

/** Adds to the error's text that some data was not downloaded, unless the site itself refused the request. */
export function addDataNotDownloadedError(error: unknown, defaultError = ''): string {
    const message = getErrorMessageFromError(error) || defaultError;

    return isWebServiceError(error)
        ? message
        : `${message}<br><br>${Translate.instant('core.errorsomedatanotdownloaded')}`;
}
