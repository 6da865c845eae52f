import { HttpErrorResponse } from '@angular/common/http';
import { CoreError } from '@core/classes/errors/error';
import { CoreHttpError } from '@core/classes/errors/httperror';
import { CoreSiteError, type SiteErrorOptions } from '@core/classes/errors/siteerror';
import { CoreWSError } from '@core/classes/errors/wserror';
import { CoreUserGuestSupportConfig } from '@core/classes/support/guest-support-config';
import { CoreUserNullSupportConfig } from '@core/classes/support/null-support-config';
import type { CoreUserSupportConfig } from '@core/classes/support/support-config';
import { Sites } from '@core/services/sites/contract';
import { CoreTextUtils } from '@core/services/utils/text';
import { Translate } from '@core/singletons/translate';
import { getErrorMessageFromError } from '@core/utils/error-texts';
import { ignoreErrors, timeoutPromise } from '@core/utils/promises';
import type { WSStatusAnswer } from './types';

/** The app's code for an answer that is not what the function promises. */
export const INVALID_RESPONSE_ERROR_CODE = 'invalidresponse';

/** The function that support settings are read with. */
export const PUBLIC_CONFIG_FUNCTION = 'tool_mobile_get_public_config';

/** A failed call must not wait a whole second time-out for the support settings of a site that is gone. */
const SUPPORT_CONFIG_TIMEOUT = 3000;

/** No answer, time-outs and overload. They say nothing about the request, which may succeed later. */
const TEMPORARY_STATUSES = [0, 408, 429, 502, 503, 504];

export function isTemporaryStatus(status: number): boolean {
    return TEMPORARY_STATUSES.includes(status);
}

/** What to tell somebody whose call did not reach the site. */
export function getCannotConnectMessage(): string {
    return Sites.isLoggedIn()
        ? Translate.instant('core.siteunavailablehelp', { site: Sites.getCurrentSite()?.getURL() })
        : Translate.instant('core.sitenotfoundhelp');
}

export function getSupportConfig(siteUrl: string): Promise<CoreUserSupportConfig> {
    return ignoreErrors(
        timeoutPromise(CoreUserGuestSupportConfig.forSite(siteUrl), SUPPORT_CONFIG_TIMEOUT),
        new CoreUserNullSupportConfig(),
    );
}

/** Letters. */
const LONGEST_MESSAGE = 200;

export function createHttpError(error: unknown, status?: number): CoreHttpError {
    const answer = CoreTextUtils.getHTMLBodyContent(getErrorMessageFromError(error) ?? '');
    // A whole page of the server is no message.
    const isPage = CoreTextUtils.cleanTags(answer).trim().length > LONGEST_MESSAGE;
    const details = isPage ? `HTTP ${status ?? ''}`.trim() : answer;

    return new CoreHttpError(CoreTextUtils.buildSeveralParagraphsMessage([getCannotConnectMessage(), details]), status);
}

export async function createCannotConnectSiteError(
    siteUrl: string,
    options: SiteErrorOptions = {},
): Promise<CoreSiteError> {
    return new CoreSiteError({
        ...options,
        message: getCannotConnectMessage(),
        supportConfig: await getSupportConfig(siteUrl),
    });
}

/** The error for an answer that is not what the function promises, such as the page of a Wi-Fi log-in. */
export function createInvalidResponseError(siteUrl: string, method: string): Promise<CoreSiteError> {
    return createCannotConnectSiteError(siteUrl, {
        errorcode: INVALID_RESPONSE_ERROR_CODE,
        errorDetails: getInvalidResponseDetails(method),
    });
}

export function getInvalidResponseDetails(method: string): string {
    return Translate.instant('core.serverconnection', {
        details: Translate.instant('core.errorinvalidresponse', { method }),
    });
}

/**
 * The error for a request that failed on its way. Temporary failures get no error code or status:
 * those would make them refusals of the request, and what the user did offline would be thrown away.
 */
export async function createConnectionError(siteUrl: string, error: unknown): Promise<CoreError> {
    const status = getHttpStatus(error);

    if (isTemporaryStatus(status)) {
        return createCannotConnectSiteError(siteUrl, { errorDetails: getFailureText(error) });
    }

    return createHttpError(getFailureText(error), status);
}

/** Status of a failed request; 0 when there was no answer. */
export function getHttpStatus(error: unknown): number {
    return error instanceof HttpErrorResponse ? error.status : 0;
}

/** What the answer says, or its status. Never the framework's own message: it holds the address, which may carry a token. */
export function getFailureText(error: unknown): string {
    if (!(error instanceof HttpErrorResponse)) {
        return getErrorMessageFromError(error) ?? '';
    }

    const body = getFailureBody(error);

    return typeof body === 'string' && body.trim() ? body : error.status ? `HTTP ${error.status}` : '';
}

/** The body of an error answer: a text, or the value that its JSON holds. */
export function getFailureBody(error: HttpErrorResponse): unknown {
    // The framework wraps a text that it could not read as JSON.
    const body = error.error instanceof Object && 'text' in error.error ? error.error.text : error.error;

    return typeof body === 'string' ? CoreTextUtils.parseJSON(body, body) : body;
}

export function throwOnFailedStatus(response: WSStatusAnswer, defaultMessage: string): void {
    if (response.status) {
        return;
    }

    throw response.warnings?.length ? new CoreWSError(response.warnings[0]) : new CoreError(defaultMessage);
}
