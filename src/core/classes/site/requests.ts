import { concatMap, type Observable, ReplaySubject, throwError } from 'rxjs';
import { CoreError } from '@core/classes/errors/error';
import { CoreWSError } from '@core/classes/errors/wserror';
import { CoreNetwork } from '@core/services/network';
import { CoreWS } from '@core/services/ws';
import { createInvalidResponseError } from '@core/services/ws/errors';
import { CoreEvents } from '@core/singletons/events';
import { CoreLogger } from '@core/singletons/logger';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors, promiseWorks } from '@core/utils/promises';
import { isRefusedBySite } from '@core/utils/site-refusals';
import { debounce } from '@core/utils/timing';
import { SiteAnswer } from './answer';
import { type AnswerEdit, getCacheId, type SiteCache } from './cache';
import { SITE_INFO_FUNCTION, SiteCalls } from './calls';
import { UPDATE_FREQUENCY } from './freshness';
import { AnswerMoments } from './moments';
import { isRefusedForCharacters, prepareParameters } from './parameters';
import { SiteSilence } from './silence';
import type { CoreSite } from './site';
import type { WSPreSets } from './types';

/** Milliseconds to wait for further late responses before pages load again. */
const LATE_RESPONSES_DELAY = 100;

declare module '@core/singletons/events' {
    interface CoreEventsData {
        /** The site has responded after a caller got a cached response instead, and the two differ. */
        late_response: object;
    }
}

/** Sends one call to the site. */
export type AskSite = (method: string, data: object, preSets: WSPreSets) => Promise<unknown>;

/** A request in progress. */
interface OngoingRequest {
    method: string;
    /** The parameters as strings. They omit the language, so that the cache survives a change of language. */
    data: object;
    preSets: WSPreSets;
    cacheId: string;
    /** The responses so far, replayed for callers that join later. */
    answers: ReplaySubject<SiteAnswer>;
    /** An identical request that started later has completed already. */
    isOutdated?: boolean;
    /** The request's cache key was invalidated after the request started. */
    isInvalid?: boolean;
    /**
     * Edits made to the cache since the request started. Its response may predate them, so they are applied to it too.
     */
    edits: AnswerEdit[];
}

interface StoredAnswer {
    answer: SiteAnswer;
    isFresh: boolean;
    /** Whether the response was invalidated, or predates a retry that is running: see `readAnew`. */
    isInvalidated: boolean;
    owner: Pick<WSPreSets, 'component' | 'componentId'>;
}

/** Decides where a response comes from: the cache, an identical request in progress, or the site. */
export class SiteRequests {
    private readonly logger = CoreLogger.getInstance('CoreSite');
    readonly silence = new SiteSilence(() => CoreWS.ping(this.site.getURL()));
    private readonly calls: SiteCalls;
    private readonly moments: AnswerMoments;

    /** Counts how often an invalidated response was used because the site gave none. */
    oldAnswers = 0;

    /** The start times of the running `readAnew` calls. Responses cached before them count as invalidated. */
    private readonly retryStarts: number[] = [];

    /** Requests in progress by cache id, oldest first. */
    private readonly ongoingRequests = new Map<string, OngoingRequest[]>();

    /** Several responses can arrive at once, as a batch. */
    private readonly tellLateResponses = debounce(
        () => CoreEvents.trigger('late_response', {}, this.site.getId()),
        LATE_RESPONSES_DELAY,
    );

    constructor(
        private readonly site: CoreSite,
        private readonly cache: SiteCache,
    ) {
        this.calls = new SiteCalls(site);
        this.moments = new AnswerMoments(site);
    }

    /** @param askSite Replaces the usual call with the user's token. */
    requestObservable<T>(method: string, data: object, preSets: WSPreSets, askSite?: AskSite): Observable<T> {
        const { filter: orvelawssettingfilter, rewriteurls: orvelawssettingfileurl } = preSets;
        let parameters: object;

        try {
            parameters = prepareParameters(
                { ...data, orvelawssettingfilter, orvelawssettingfileurl },
                this.site.cleanUnicode,
            );
        } catch (error) {
            return throwError(() => error);
        }

        const cacheId = getCacheId(method, parameters);
        let request = preSets.reusePending ? this.getOngoingRequest(cacheId, preSets) : undefined;

        if (!request) {
            request = { method, data: parameters, preSets, cacheId, answers: new ReplaySubject(), edits: [] };
            this.setOngoingRequest(request);
            void this.performRequest(request, askSite ?? this.callSite);
        }

        return request.answers.pipe(concatMap(answer => answer.take<T>()));
    }

    /**
     * Invalidates matching requests in progress: new callers don't join them, and their responses are cached as
     * invalidated.
     */
    invalidate(isInvalid: (key: string) => boolean, edit?: AnswerEdit): void {
        [...this.ongoingRequests.values()]
            .flat()
            .filter(({ preSets }) => isInvalid(preSets.cacheKey ?? ''))
            .forEach(request => {
                request.isInvalid = true;
                request.edits.push(...(edit ? [edit] : []));
            });
    }

    /** While `read` runs, responses cached earlier are used only if the site doesn't respond. */
    async readAnew<T>(read: () => Promise<T>): Promise<T> {
        const start = CoreNetwork.isOnline() ? Date.now() : 0;
        this.retryStarts.push(start);

        try {
            return await read();
        } finally {
            this.retryStarts.splice(this.retryStarts.indexOf(start), 1);
        }
    }

    private async performRequest(request: OngoingRequest, askSite: AskSite): Promise<void> {
        const { answers } = request;
        let end: () => void;

        try {
            await this.giveAnswers(request, askSite);
            end = () => answers.complete();
        } catch (error) {
            end = () => answers.error(error);
        }

        // Remove the request first, so that a subscriber that asks again on completion starts a new one.
        this.clearOngoingRequest(request);
        end();
    }

    private async giveAnswers(request: OngoingRequest, askSite: AskSite): Promise<void> {
        const { method, data, preSets, answers } = request;
        const stored = preSets.getFromCache ? await this.findStored(request) : undefined;

        if (stored && (preSets.omitExpires || preSets.forceOffline || (stored.isFresh && !preSets.mustBeStored))) {
            answers.next(stored.answer);

            return;
        }
        if (preSets.forceOffline || (preSets.mustBeStored && !stored)) {
            throw new CoreError(Translate.instant('core.errorloadingcontent'));
        }
        if (preSets.mustBeStored) {
            // A caller that renews a response may not know its component, so keep the cached one.
            request.preSets = { ...preSets, ...stored?.owner };
        }

        const call = this.silence.watch(askSite(method, data, preSets));
        const isAnswered =
            !!stored &&
            !stored.answer.error &&
            !preSets.mustBeStored &&
            (!!preSets.updateInBackground ||
                (preSets.emergencyCache !== false && (await this.silence.shouldUseCache(call, stored.isInvalidated))));

        if (isAnswered) {
            this.giveStored(request, stored);
        }

        try {
            const value = await call;
            const json = JSON.stringify(value) ?? 'null';
            const answer = new SiteAnswer(json, value);

            if (answer.isEmpty && !(await this.canBeEmpty(request))) {
                throw await createInvalidResponseError(this.site.getURL(), method);
            }

            this.moments.learn(value, preSets.component);
            this.store(request, json);
            answers.next(answer);
            if (isAnswered && !preSets.updateInBackground && !answer.isSameAs(stored.answer)) {
                this.tellLateResponses();
            }
        } catch (error) {
            await this.recover(request, error, isAnswered);
        }
    }

    /** Whether an empty response is genuine. Some failing sites answer every call with an empty list. */
    private async canBeEmpty(request: OngoingRequest): Promise<boolean> {
        const { saveToCache, emergencyCache, mayBeEmpty } = request.preSets;

        if (mayBeEmpty !== undefined) {
            return typeof mayBeEmpty === 'function' ? mayBeEmpty() : mayBeEmpty;
        }
        if (!saveToCache) {
            // For a write, accepting the response means that the user's work counts as sent.
            return emergencyCache !== false || this.answersSiteInfo();
        }

        const stored = (await this.findStored(request))?.answer;

        return !stored || !!stored.error || stored.isEmpty || (stored.isList && (await this.answersSiteInfo()));
    }

    /** Tests the site with a call whose response is never empty on a working site. */
    private async answersSiteInfo(): Promise<boolean> {
        return promiseWorks(this.callSite(SITE_INFO_FUNCTION, {}, { typeExpected: 'record', reusePending: true }));
    }

    /** Handles a failed call: emits a cached response instead, or throws. */
    private async recover(request: OngoingRequest, error: unknown, isAnswered: boolean): Promise<void> {
        const { method, data, preSets } = request;

        if (error instanceof CoreWSError && error.errorcode && preSets.cacheErrors?.includes(error.errorcode)) {
            this.store(
                request,
                JSON.stringify({ ...error, exception: error.exception ?? '-', message: error.message }),
            );

            throw error;
        }
        if (preSets.deleteCacheIfWSError && isRefusedBySite(error)) {
            await ignoreErrors(this.cache.deleteFromCache(method, data));
        }
        if (preSets.emergencyCache === false) {
            throw error;
        }
        if (isAnswered) {
            return;
        }

        const stored = await this.findStored(request);

        if (!stored) {
            throw error;
        }

        this.giveStored(request, stored);
    }

    private giveStored({ answers, preSets }: OngoingRequest, { answer, isInvalidated }: StoredAnswer): void {
        this.oldAnswers += isInvalidated && !preSets.updateInBackground ? 1 : 0;
        answers.next(answer);
    }

    private async findStored(request: OngoingRequest): Promise<StoredAnswer | undefined> {
        const { cacheId, preSets } = request;
        const row = await this.cache.find(cacheId, preSets);

        if (!row) {
            return undefined;
        }

        const value: unknown = JSON.parse(row.data);
        const answer = new SiteAnswer(row.data, value);
        const isNothing =
            preSets.typeExpected === 'record'
                ? answer.isList || answer.isEmpty
                : preSets.mayBeEmpty === false && answer.isEmpty;
        if (isNothing) {
            // An older version of the app cached the empty response of a failing site.
            return undefined;
        }

        const isInvalidated = !row.expirationTime || this.retryStarts.some(start => row.expirationTime < start);
        // The absolute value covers a device clock that was put back.
        const age = Math.abs(Date.now() - row.expirationTime);
        // An empty response may come from a failing site, so it expires soon.
        const updateFrequency = answer.isEmpty ? UPDATE_FREQUENCY.USUALLY : preSets.updateFrequency;

        return {
            answer,
            isFresh:
                !isInvalidated &&
                age <= this.site.getExpirationDelay(updateFrequency) &&
                !this.moments.isOutdated(value, age, row.component),
            isInvalidated,
            owner: { component: row.component ?? undefined, componentId: row.componentId ?? undefined },
        };
    }

    /** Caches a response in the background. */
    private store(request: OngoingRequest, json: string): void {
        const { method, data, preSets, isOutdated, isInvalid, edits } = request;
        const requests = this.ongoingRequests.get(request.cacheId) ?? [];

        requests.slice(0, requests.indexOf(request)).forEach(older => (older.isOutdated = true));

        if (preSets.saveToCache && !isOutdated && this.site.db) {
            this.cache
                .saveToCache(method, data, edits.reduce(applyEdit, json), preSets, !isInvalid)
                .catch(error => this.logger.debug(`The answer of ${method} can't be stored`, error));
        }
    }

    private readonly callSite: AskSite = async (method, data, preSets) => {
        try {
            return await this.calls.callOrEnqueueWS(method, data, preSets);
        } catch (error) {
            if (this.site.cleanUnicode || !isRefusedForCharacters(error, data)) {
                throw error;
            }

            this.site.cleanUnicode = true;

            return this.calls.callOrEnqueueWS(method, prepareParameters(data, true), preSets);
        }
    };

    /** Finds the newest request in progress that would give the caller the same result as a new one. */
    private getOngoingRequest(cacheId: string, preSets: WSPreSets): OngoingRequest | undefined {
        if (!preSets.getFromCache) {
            return undefined;
        }

        return this.ongoingRequests
            .get(cacheId)
            ?.findLast(
                request =>
                    !request.isOutdated &&
                    !request.isInvalid &&
                    (preSets.mustBeStored || !request.preSets.mustBeStored) &&
                    acceptsSameAnswers(request.preSets, preSets),
            );
    }

    private setOngoingRequest(request: OngoingRequest): void {
        const requests = this.ongoingRequests.get(request.cacheId) ?? [];
        this.ongoingRequests.set(request.cacheId, [...requests, request]);
    }

    private clearOngoingRequest(request: OngoingRequest): void {
        const others = this.ongoingRequests.get(request.cacheId)?.filter(other => other !== request);

        if (others?.length) {
            this.ongoingRequests.set(request.cacheId, others);
        } else {
            this.ongoingRequests.delete(request.cacheId);
        }
    }
}

/** Leaves a response unchanged if the edit fails: responses with one key can differ in shape, or be errors. */
function applyEdit(json: string, edit: AnswerEdit): string {
    try {
        return edit(json);
    } catch {
        return json;
    }
}

/**
 * Whether two callers accept the same responses. A caller that needs the site's response must not get a stale one, and
 * a caller that accepts a stale one must not get a failure.
 */
function acceptsSameAnswers(one: WSPreSets, other: WSPreSets): boolean {
    return (
        !one.updateInBackground === !other.updateInBackground &&
        !one.omitExpires === !other.omitExpires &&
        !one.forceOffline === !other.forceOffline &&
        (one.emergencyCache === false) === (other.emergencyCache === false)
    );
}
