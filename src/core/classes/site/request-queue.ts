import { CoreHttpError } from '@core/classes/errors/httperror';
import { CoreSiteError } from '@core/classes/errors/siteerror';
import { CoreWSError } from '@core/classes/errors/wserror';
import { CoreConstants } from '@core/constants';
import { CoreNetwork } from '@core/services/network';
import { CoreWS } from '@core/services/ws';
import { INVALID_ANSWER, isScalar, readAnswer } from '@core/services/ws/answers';
import { createInvalidResponseError, INVALID_RESPONSE_ERROR_CODE } from '@core/services/ws/errors';
import type { WSCallSettings } from '@core/services/ws/types';
import {
    BATCH_FUNCTION,
    type BatchAnswer,
    type BatchParameters,
    type BatchRequest,
    type BatchResponse,
} from '@core/site-protocol/batch';
import { CorePromisedValue } from '@core/utils/promised-value';
import { getCacheId } from './cache';
import type { CoreSite } from './site';
import type { WSPreSets } from './types';

/** The HTTP status of a script that crashed. Other error statuses mean that the whole site is unavailable. */
const CRASHED = 500;

/** A call that waits to be sent together with others. */
interface QueuedSiteRequest {
    /** Identifies the call by the parameters as they are sent, including the language. */
    cacheId: string;
    method: string;
    data: object;
    wsPreSets: WSCallSettings;
    deferred: CorePromisedValue;

    /** Whether the call only reads, so that sending it twice is safe. */
    isReading: boolean;
}

/** Sends calls that are made within a short time as one batch, on sites that support batches. */
export class SiteRequestQueue {
    private requestQueue: QueuedSiteRequest[] = [];
    private requestQueueTimeout?: ReturnType<typeof setTimeout>;

    constructor(private readonly site: CoreSite) {}

    callOrEnqueueRequest(
        method: string,
        data: object,
        preSets: WSPreSets,
        wsPreSets: WSCallSettings,
    ): Promise<unknown> {
        const isSentAlone =
            preSets.skipQueue ||
            // A batch would join the slices again.
            preSets.splitRequest ||
            // Offline calls fail at once.
            !CoreNetwork.isOnline() ||
            !this.site.wsAvailable(BATCH_FUNCTION);

        if (isSentAlone) {
            return CoreWS.call(method, data, wsPreSets);
        }

        const cacheId = getCacheId(method, data);
        const identical = preSets.reusePending && this.requestQueue.find(request => request.cacheId === cacheId);

        if (identical) {
            return identical.deferred;
        }

        return this.enqueueRequest({
            cacheId,
            method,
            data,
            wsPreSets,
            deferred: new CorePromisedValue(),
            isReading: !!preSets.reusePending,
        });
    }

    private enqueueRequest(request: QueuedSiteRequest): Promise<unknown> {
        this.requestQueue.push(request);

        if (this.requestQueue.length >= CoreConstants.CONFIG.wsrequestqueuelimit) {
            this.processRequestQueue();
        } else {
            this.requestQueueTimeout ??= setTimeout(
                () => this.processRequestQueue(),
                CoreConstants.CONFIG.wsrequestqueuedelay,
            );
        }

        return request.deferred;
    }

    private processRequestQueue(): void {
        clearTimeout(this.requestQueueTimeout);
        this.requestQueueTimeout = undefined;

        const requests = this.requestQueue;
        this.requestQueue = [];

        if (requests.length === 1) {
            const [{ method, data, wsPreSets, deferred }] = requests;
            settle(deferred, CoreWS.call(method, data, wsPreSets));
        } else {
            this.sendTogether(requests);
        }
    }

    private sendTogether(requests: QueuedSiteRequest[]): void {
        const parameters: BatchParameters = { requests: requests.map(toBatchRequest) };
        const start = performance.now();
        const answer = CoreWS.call<BatchAnswer>(BATCH_FUNCTION, parameters, {
            siteUrl: this.site.getURL(),
            wsToken: this.site.getToken() ?? '',
        });

        requests.forEach((request, index) =>
            settle(
                request.deferred,
                answer.then(
                    async ({ responses }) => {
                        if (responses?.[index]) {
                            return readResponse(request, responses[index]);
                        }
                        if (!responses?.length && !request.isReading) {
                            // The write may or may not have run, so it must not be repeated.
                            throw await createInvalidResponseError(request.wsPreSets.siteUrl, request.method);
                        }

                        // A site may stop at the first function that fails. The calls after it have not run.
                        return sendAlone(request);
                    },
                    error => {
                        if (request.isReading && (canBeFaultOfOne(error) || this.wasTooSlow(start))) {
                            return sendAlone(request);
                        }

                        throw error;
                    },
                ),
            ),
        );
    }

    /**
     * Whether a batch timed out although the site is reachable. The site runs the calls of a batch one after another, so calls
     * that each fit into the timeout can exceed it together.
     */
    private wasTooSlow(start: number): boolean {
        return performance.now() - start >= CoreWS.getRequestTimeout() && !this.site.isSilent();
    }
}

/** One function that crashes or prints a warning fails the whole batch. The others succeed when sent alone. */
function canBeFaultOfOne(error: unknown): boolean {
    return (
        (error instanceof CoreHttpError && error.status === CRASHED) ||
        (error instanceof CoreSiteError && error.errorcode === INVALID_RESPONSE_ERROR_CODE)
    );
}

function sendAlone({ method, data, wsPreSets }: QueuedSiteRequest): Promise<unknown> {
    return CoreWS.call(method, data, wsPreSets);
}

function settle(deferred: CorePromisedValue, promise: Promise<unknown>): void {
    promise.then(
        value => deferred.resolve(value),
        error => deferred.reject(error),
    );
}

/** In a batch, the settings are separate fields beside the arguments. */
function toBatchRequest({ method, data }: QueuedSiteRequest): BatchRequest {
    const { orvelawssettinglang, orvelawssettingfilter, orvelawssettingfileurl, ...parameters } = data as Record<
        string,
        string | undefined
    >;

    return {
        function: method,
        arguments: JSON.stringify(parameters),
        ...(orvelawssettinglang && { settinglang: orvelawssettinglang }),
        ...(orvelawssettingfilter && { settingfilter: toFlag(orvelawssettingfilter) }),
        ...(orvelawssettingfileurl && { settingfileurl: toFlag(orvelawssettingfileurl) }),
    };
}

function toFlag(value: string): string {
    return value === 'true' ? '1' : '0';
}

async function readResponse({ method, wsPreSets }: QueuedSiteRequest, response: BatchResponse): Promise<unknown> {
    if (response.error) {
        throw new CoreWSError(JSON.parse(response.exception ?? '{}'));
    }

    const data = response.data ?? 'null';
    const answer = readAnswer(isScalar(wsPreSets.typeExpected) ? data : JSON.parse(data), wsPreSets);

    if (answer === INVALID_ANSWER) {
        throw await createInvalidResponseError(wsPreSets.siteUrl, method);
    }

    return answer;
}
