import { HttpErrorResponse } from '@angular/common/http';
import { CoreNetworkError } from '@core/classes/errors/networkerror';
import { CoreSiteError } from '@core/classes/errors/siteerror';
import { CoreNetwork } from '@core/services/network';
import { INVALID_ANSWER, isScalar, readAnswer } from './answers';
import {
    createHttpError,
    getCannotConnectMessage,
    getFailureText,
    getInvalidResponseDetails,
    isTemporaryStatus,
} from './errors';
import { convertValuesToString, toFormFields } from './parameters';
import { REST_SCRIPT } from './rest';
import type { WSCallSettings } from './types';

/**
 * Calls a function and blocks the page until it has answered. Packages of learning content ask for this:
 * they save their data while the page closes and want to know at once how it went.
 */
export function syncCall<T>(method: string, data: object, preSets: WSCallSettings): T {
    if (!CoreNetwork.isOnline()) {
        throw new CoreNetworkError();
    }

    const fields = { ...convertValuesToString(data), wsfunction: method, wstoken: preSets.wsToken };
    // Nothing else blocks. Such a request may set neither a time limit nor the type of the answer.
    const request = new XMLHttpRequest();

    try {
        request.open('POST', preSets.siteUrl + REST_SCRIPT, false);
        request.setRequestHeader('Content-Type', 'application/x-www-form-urlencoded');
        request.send(new URLSearchParams(toFormFields(fields)).toString());
    } catch {
        throw new CoreSiteError({ message: getCannotConnectMessage() });
    }

    const { responseText } = request;
    const answer = readAnswer(isScalar(preSets.typeExpected) ? responseText : parse(responseText), preSets);

    if (isTemporaryStatus(request.status)) {
        throw new CoreSiteError({ message: getCannotConnectMessage() });
    }
    if (request.status >= 400) {
        const failure = new HttpErrorResponse({ status: request.status, error: request.responseText });

        throw createHttpError(getFailureText(failure), request.status);
    }
    if (answer === INVALID_ANSWER) {
        throw new CoreSiteError({
            message: getCannotConnectMessage(),
            errorcode: 'invalidresponse',
            errorDetails: getInvalidResponseDetails(method),
        });
    }

    return answer as T;
}

function parse(text: string): unknown {
    try {
        return JSON.parse(text || 'null');
    } catch {
        return text;
    }
}
