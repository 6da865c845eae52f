import {
    ACCESS_ERROR_CODE,
    ACCOUNT_OR_SITE_STATE_ERROR_CODES,
    INVALID_TOKEN_ERROR_CODE,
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

/** An answer with one of these says that the site is busy or away, not that it dislikes what was sent. */
const PASSING_STATUSES = [408, 429, 502, 503, 504];

/** What answered was not the site (the sign-in page of a public network, for instance), or it didn't look at the request. */
const UNREAD_ERROR_CODES = ['invalidresponse', ACCESS_ERROR_CODE];

/** Whether the site has refused what was sent for its content. Only then may a sync drop it. */
export function isRefusedBySite(error: unknown): boolean {
    const { errorcode, warningcode, status } = (error ?? {}) as SiteFailure;
    const isPassing = PASSING_STATUSES.includes(status ?? 0) && !errorcode && !warningcode;

    return !isPassing && !UNREAD_ERROR_CODES.includes(errorcode ?? '') && isWebServiceError(error);
}

/** Adds to the error's text that some data was not downloaded, unless the site itself refused the request. */
export function addDataNotDownloadedError(error: unknown, defaultError = ''): string {
    const message = getErrorMessageFromError(error) || defaultError;

    return isWebServiceError(error)
        ? message
        : `${message}<br><br>${Translate.instant('core.errorsomedatanotdownloaded')}`;
}
