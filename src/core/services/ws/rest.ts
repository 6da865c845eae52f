/*
 * Sends web-service calls with a token and turns their outcome into a checked value or an app
 * error. A call goes from `call` to `performPost`, which may cut it into slices, and then to
 * `performSinglePost`, once for each slice. When a site answers that it is busy, the request moves
 * to that site's retry queue, and new calls join the queue while it is locked. The queue sends its
 * calls through `performPost` again, this time without leave to wait, so a second refusal becomes
 * an error instead of another round.
 */
import { HttpErrorResponse } from '@angular/common/http';
import { CoreError } from '@core/classes/errors/error';
import { CoreNetworkError } from '@core/classes/errors/networkerror';
import { CoreWSError } from '@core/classes/errors/wserror';
import { CoreNetwork } from '@core/services/network';
import type { CoreLogger } from '@core/singletons/logger';
import { Translate } from '@core/singletons/translate';
import { lazyMap } from '@core/utils/lazy-map';
import { getSiteClock } from '@core/utils/site-clock';
import { INVALID_ANSWER, isErrorAnswer, isScalar, readAnswer } from './answers';
import { createConnectionError, createInvalidResponseError, getFailureBody } from './errors';
import { sendHTTPRequest } from './http';
import { RetryQueue } from './retry-queue';
import type { HttpCallResponse, WSCallSettings, WSSplitRequest } from './types';

export const REST_SCRIPT = '/webservice/rest/server.php?orvelawsrestformat=json';

/** A site that wants more patience than this (in seconds) counts as unreachable. */
const LONGEST_RETRY_WAIT = 30;

/** Calls web-service functions with the user's token. */
export class RestClient {
    /** By site: one that is busy doesn't hold up the others. */
    private readonly retryQueues = lazyMap(
        () =>
            new RetryQueue(this.logger, call =>
                this.performPost(call.method, call.siteUrl, call.data, call.preSets, false),
            ),
    );

    constructor(protected logger: CoreLogger) {}

    async call<T>(method: string, data: object, preSets: WSCallSettings): Promise<T> {
        if (!preSets) {
            throw new CoreError(Translate.instant('core.unexpectederror'));
        }
        if (!CoreNetwork.isOnline()) {
            throw new CoreNetworkError();
        }

        // Both defaults are written into the caller's object, where the later steps and the retry
        // queue read them.
        preSets.typeExpected ||= 'object';
        preSets.responseExpected ??= true;

        // The parameters are spread first, so none of them can replace the function name or the
        // token.
        const fields = { ...data, wsfunction: method, wstoken: preSets.wsToken };
        // Holds the full address of the script in spite of its name. The queues are found by the
        // plain `preSets.siteUrl`.
        const siteUrl = preSets.siteUrl + REST_SCRIPT;

        const retryQueue = this.retryQueues[preSets.siteUrl];

        if (retryQueue.isLocked()) {
            this.logger.warn('Calls locked, trying later...');

            return retryQueue.addToRetryQueue(method, siteUrl, fields, preSets);
        }

        return this.performPost(method, siteUrl, fields, preSets);
    }

    /** Sends a call that is ready, in several requests when its settings say so. */
    async performPost<T>(
        method: string,
        url: string,
        data: object,
        preSets: WSCallSettings,
        mayWait = true,
    ): Promise<T> {
        const slices = preSets.splitRequest ? splitData(data, preSets.splitRequest) : [data];
        // The slices are sent at the same time, and their answers keep the order of the slices.
        // One failure rejects the whole call, though the other requests are already on their way
        // and may still take effect on the site.
        const answers = await Promise.all(
            slices.map(slice => this.performSinglePost<T>(method, url, slice, preSets, mayWait)),
        );
        const combine = preSets.splitRequest?.combineCallback ?? combineObjectsArrays;

        // There is at least one answer, so `reduce` needs no start value. A single answer comes
        // back untouched, without a call of `combine`.
        return answers.reduce((previous, next) => combine(previous, next) as Awaited<T>);
    }

    protected async performSinglePost<T>(
        method: string,
        url: string,
        data: object,
        preSets: WSCallSettings,
        mayWait: boolean,
    ): Promise<T> {
        // Taken before sending, so that the site clock gets the start of the exchange along with
        // the `Date` header of the answer.
        const sentAt = Date.now();
        let response: HttpCallResponse;

        try {
            response = await sendHTTPRequest(url, {
                method: 'post',
                data,
                // Read as JSON, a scalar answer such as 0 would be taken for no answer.
                responseType: isScalar(preSets.typeExpected) ? 'text' : undefined,
            });
        } catch (error) {
            const seconds = getRetryWait(error);

            if (seconds && mayWait) {
                const retryQueue = this.retryQueues[preSets.siteUrl];
                // The promise stands for the later attempt. A queued slice passes `splitData`
                // again on its way out and stays in one piece, as it is no longer than
                // `maxLength`.
                const result = retryQueue.addToRetryQueue<T>(method, url, data, preSets);
                retryQueue.pause(seconds);

                return result;
            }

            throw await this.createFailure(method, preSets.siteUrl, error);
        }

        // Sites that don't let other origins see it leave the clock as it is.
        getSiteClock(preSets.siteUrl).hear(Date.parse(response.headers.get('Date') ?? ''), sentAt);
        // Stays outside the `try`, so that an error of the site thrown here reaches the caller as
        // it is and doesn't pass through `createFailure`.
        const answer = readAnswer(response.body, preSets);

        if (answer === INVALID_ANSWER) {
            throw await createInvalidResponseError(preSets.siteUrl, method);
        }

        return answer as T;
    }

    /**
     * Goes from the most telling cause to the least: an error record of the site in the body, then
     * a success status with an unreadable body, then a failure of the connection.
     */
    protected async createFailure(method: string, siteUrl: string, error: unknown): Promise<CoreError> {
        if (error instanceof HttpErrorResponse) {
            const body = getFailureBody(error);

            if (isErrorAnswer(body)) {
                return new CoreWSError(body);
            }
            if (error.status >= 200 && error.status < 300) {
                return createInvalidResponseError(siteUrl, method);
            }
        }

        return createConnectionError(siteUrl, error);
    }
}

/** Seconds that a busy site asks to wait; 0 when it asks for none, or for too many. */
function getRetryWait(error: unknown): number {
    if (!(error instanceof HttpErrorResponse) || error.status !== 429) {
        return 0;
    }

    // A missing header gives 0 and a date gives NaN, and neither passes the check below. '10'
    // gives 10, while '45' is above the limit and gives 0, so the call fails at once.
    const seconds = Number(error.headers.get('Retry-After'));

    return seconds > 0 && seconds <= LONGEST_RETRY_WAIT ? seconds : 0;
}

/**
 * Cuts the list in `param` into pieces and repeats the other fields in each request. With 250
 * entries and a `maxLength` of 100, the three requests carry 100, 100 and 50 entries. `maxLength`
 * must be above 0.
 */
function splitData(data: object, { param, maxLength }: WSSplitRequest): object[] {
    const list = (data as Record<string, unknown>)[param];

    if (!Array.isArray(list) || list.length <= maxLength) {
        return [data];
    }

    return Array.from({ length: Math.ceil(list.length / maxLength) }, (_, index) => ({
        ...data,
        [param]: list.slice(index * maxLength, (index + 1) * maxLength),
    }));
}

/** Joins the lists of two partial answers. Of anything else the first answer's value stays. */
function combineObjectsArrays(previous: unknown, next: unknown): unknown {
    if (Array.isArray(previous) && Array.isArray(next)) {
        return [...previous, ...next];
    }

    const combined = { ...(previous as Record<string, unknown>) };

    for (const [name, value] of Object.entries(next ?? {})) {
        const own = combined[name];
        // A null or missing value of the first answer is filled from the next one. `{ items: [1],
        // total: 5 }` and `{ items: [2], total: 9 }` give `{ items: [1, 2], total: 5 }`.
        combined[name] = Array.isArray(own) && Array.isArray(value) ? [...own, ...value] : (own ?? value);
    }

    return combined;
}
