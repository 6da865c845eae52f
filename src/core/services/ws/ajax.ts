/*
 * Carries out one site function through the ajax scripts and hands back the data of its answer.
 * The call travels as a list with one item, and the answer is read as a list whose first item
 * holds data or an exception. A single record with a filled `error` means instead that the request
 * failed as a whole; it is looked for in ordinary answers and in the bodies of rejected requests.
 * Offline calls fail before anything is sent, and a request that breaks on its way becomes a
 * `CoreAjaxError` with support settings for the site.
 */
import { HttpErrorResponse } from '@angular/common/http';
import { CoreAjaxError } from '@core/classes/errors/ajaxerror';
import { CoreAjaxWSError } from '@core/classes/errors/ajaxwserror';
import type { WSErrorRecord } from '@core/classes/errors/wserror';
import { CoreUserNullSupportConfig } from '@core/classes/support/null-support-config';
import { CoreLang } from '@core/services/lang';
import { CoreNetwork } from '@core/services/network';
import { Translate } from '@core/singletons/translate';
import {
    PUBLIC_CONFIG_FUNCTION,
    getCannotConnectMessage,
    getFailureBody,
    getFailureText,
    getHttpStatus,
    getInvalidResponseDetails,
    getSupportConfig,
} from './errors';
import { sendHTTPRequest } from './http';
import { convertValuesToString, type WSParameters } from './parameters';
import type { HttpCallResponse, WSCallSettings } from './types';

interface AjaxRequestItem {
    index: number;
    methodname: string;
    args: WSParameters | null;
}

interface AjaxAnswerItem<T> {
    error?: boolean;
    data?: T;
    exception?: WSErrorRecord;
}

type AjaxFailure = WSErrorRecord & { error: string };

/** Calls one function through the ajax endpoint, which needs no token. */
export async function performAjax<T>(method: string, data: object, preSets: WSCallSettings): Promise<T> {
    if (preSets.siteUrl === undefined) {
        throw new CoreAjaxError(Translate.instant('core.unexpectederror'));
    }
    if (!CoreNetwork.isOnline()) {
        throw new CoreAjaxError(Translate.instant('core.networkerrormsg'));
    }

    // Written into the caller's own settings object; an explicit false stays.
    preSets.responseExpected ??= true;

    const response = await sendAjax<T>(method, data, preSets);
    // Without an expected response, an empty body counts as one item without data, so the call
    // resolves with undefined. Otherwise the null ends in the invalid-answer error below.
    const answer = response.body || (preSets.responseExpected ? null : [{}]);

    if (isFailure(answer)) {
        throw new CoreAjaxWSError(answer);
    }

    const item = Array.isArray(answer) ? answer[0] : undefined;

    if (!item) {
        throw await createInvalidAnswerError(method, preSets.siteUrl);
    }
    if (item.error) {
        throw new CoreAjaxWSError(item.exception ?? {});
    }

    return item.data as T;
}

async function sendAjax<T>(
    method: string,
    data: object,
    preSets: WSCallSettings,
): Promise<HttpCallResponse<AjaxAnswerItem<T>[] | AjaxFailure>> {
    const script = preSets.noLogin ? 'service-nologin.php' : 'service.php';
    const items: AjaxRequestItem[] = [{ index: 0, methodname: method, args: convertValuesToString(data) }];
    const lang = await CoreLang.getCurrentLanguage('lms');
    const url = `${preSets.siteUrl}/lib/ajax/${script}?info=${method}&lang=${lang}`;

    try {
        // The `await` keeps rejections inside this `try`; a bare promise would skip the catch
        // block. Only a POST carries a body, so for GET the items are put into the address.
        return preSets.noLogin && preSets.useGet
            ? await sendHTTPRequest(`${url}&args=${encodeURIComponent(JSON.stringify(items))}`, { method: 'get' })
            : await sendHTTPRequest(url, { method: 'post', data: items, serializer: 'json' });
    } catch (error) {
        // Also 0 for time-outs, which are no `HttpErrorResponse`; they end in the last throw.
        const status = getHttpStatus(error);
        const body = error instanceof HttpErrorResponse ? getFailureBody(error) : undefined;

        // The site's own error goes first, since it says more than the status.
        if (isFailure(body)) {
            throw new CoreAjaxWSError(body);
        }
        // A request rejected in spite of a success status had a body that could not be read as
        // JSON, such as an HTML page.
        if (status >= 200 && status < 300) {
            throw await createInvalidAnswerError(method, preSets.siteUrl);
        }

        throw await createAjaxError(method, preSets.siteUrl, { errorDetails: getFailureText(error) }, status);
    }
}

function createInvalidAnswerError(method: string, siteUrl: string): Promise<CoreAjaxError> {
    return createAjaxError(method, siteUrl, {
        errorcode: 'invalidresponse',
        errorDetails: getInvalidResponseDetails(method),
    });
}

async function createAjaxError(
    method: string,
    siteUrl: string,
    options: { errorcode?: string; errorDetails: string },
    status?: number,
): Promise<CoreAjaxError> {
    // Support settings are read with the public configuration: when that very call fails, asking would wait for itself.
    const supportConfig =
        method === PUBLIC_CONFIG_FUNCTION ? new CoreUserNullSupportConfig() : await getSupportConfig(siteUrl);

    return new CoreAjaxError({ ...options, message: getCannotConnectMessage(), supportConfig }, 1, status);
}

/** The whole request failed: the answer is a record with the message in `error`. */
function isFailure(answer: unknown): answer is AjaxFailure {
    // Lists are ruled out because a regular answer is one. The value counts too: `{ error: null }`
    // is no failure.
    return !!answer && typeof answer === 'object' && !Array.isArray(answer) && 'error' in answer && !!answer.error;
}
