import { concatMap, type Observable, ReplaySubject, throwError } from 'rxjs';
import { CoreError } from '@core/classes/errors/error';
import { CoreWSError } from '@core/classes/errors/wserror';
import { CoreNetwork } from '@core/services/network';
import { CoreWS } from '@core/services/ws';
import { createInvalidResponseError } from '@core/services/ws/errors';
import { CoreLogger } from '@core/singletons/logger';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors, promiseWorks } from '@core/utils/promises';
import { isRefusedBySite } from '@core/utils/site-refusals';
import { SiteAnswer } from './answer';
import { type AnswerEdit, getCacheId, type SiteCache } from './cache';
import { SITE_INFO_FUNCTION, SiteCalls } from './calls';
import { UPDATE_FREQUENCY } from './freshness';
import { isRefusedForCharacters, prepareParameters } from './parameters';
import { SiteSilence } from './silence';
import type { CoreSite } from './site';
import type { WSPreSets } from './types';

/** Asks the site for an answer. */
export type AskSite = (method: string, data: object, preSets: WSPreSets) => Promise<unknown>;

/** A request that is under way. */
interface OngoingRequest {
    method: string;
    /** As texts, without the language: stored answers survive another language of the app. */
    data: object;
    preSets: WSPreSets;
    cacheId: string;
    /** All that it has given, for those who join it later. */
    answers: ReplaySubject<SiteAnswer>;
    /** One that began later has answered already. */
    isOutdated?: boolean;
    /** The data changed on the site after it was asked for. */
    isInvalid?: boolean;
    /** How stored answers were brought in line since: this one may not know of it, and takes their place. */
    edits: AnswerEdit[];
}

interface StoredAnswer {
    answer: SiteAnswer;
    isFresh: boolean;
    /** Whether the data has changed on the site since, or is why something failed. */
    isWrong: boolean;
    owner: Pick<WSPreSets, 'component' | 'componentId'>;
}

/** Decides where an answer comes from: the device, an identical request that is under way, or the site. */
export class SiteRequests {
    private readonly logger = CoreLogger.getInstance('CoreSite');
    readonly silence = new SiteSilence(() => CoreWS.knock(this.site.getURL()));
    private readonly calls: SiteCalls;

    /** How often data that is known to be old has served since the site gave none. */
    oldAnswers = 0;

    /** When those began who are trying again: answers from before are old for them, whatever their age. */
    private readonly newTries: number[] = [];

    /** By cache id, each with the oldest first. */
    private readonly ongoingRequests = new Map<string, OngoingRequest[]>();

    constructor(
        private readonly site: CoreSite,
        private readonly cache: SiteCache,
    ) {
        this.calls = new SiteCalls(site);
    }

    /** @param askSite Takes the place of a call with the user's token. */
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

    /** What was asked before a change on the site isn't given to those who ask after it, and is old when it comes. */
    invalidate(isInvalid: (key: string) => boolean, edit?: AnswerEdit): void {
        [...this.ongoingRequests.values()]
            .flat()
            .filter(({ preSets }) => isInvalid(preSets.cacheKey ?? ''))
            .forEach(request => {
                request.isInvalid = true;
                request.edits.push(...(edit ? [edit] : []));
            });
    }

    /** Meanwhile, what was stored before serves only when the site gives no answer. */
    async readAnew<T>(read: () => Promise<T>): Promise<T> {
        const start = CoreNetwork.isOnline() ? Date.now() : 0;
        this.newTries.push(start);

        try {
            return await read();
        } finally {
            this.newTries.splice(this.newTries.indexOf(start), 1);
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

        // First, so that whoever asks again when it ends doesn't join it.
        this.clearOngoingRequest(request);
        end();
    }

    private async giveAnswers(request: OngoingRequest, askSite: AskSite): Promise<void> {
        const { method, data, preSets, answers } = request;
        const stored = preSets.getFromCache ? await this.findStored(request) : undefined;

        if (stored && (preSets.omitExpires || preSets.forceOffline || stored.isFresh)) {
            answers.next(stored.answer);

            return;
        }
        if (preSets.forceOffline || (preSets.mustBeStored && !stored)) {
            throw new CoreError(Translate.instant('core.errorloadingcontent'));
        }
        if (preSets.mustBeStored) {
            // Who renews it may not know where it belongs.
            request.preSets = { ...preSets, ...stored?.owner };
        }

        const call = this.silence.watch(askSite(method, data, preSets));
        const isAnswered =
            !!stored &&
            !stored.answer.error &&
            (!!preSets.updateInBackground ||
                (preSets.emergencyCache !== false && (await this.silence.isInVain(call, stored.isWrong))));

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

            this.store(request, json);
            answers.next(answer);
        } catch (error) {
            await this.recover(request, error, isAnswered);
        }
    }

    /** Whether the site can mean it when it answers with nothing. Some sites in trouble say so. */
    private async canBeEmpty(request: OngoingRequest): Promise<boolean> {
        const { saveToCache, emergencyCache, mayBeEmpty } = request.preSets;

        if (mayBeEmpty !== undefined) {
            return typeof mayBeEmpty === 'function' ? mayBeEmpty() : mayBeEmpty;
        }
        if (!saveToCache) {
            // What somebody has written is taken for sent when this counts.
            return emergencyCache !== false || this.tellsAboutItself();
        }

        const stored = (await this.findStored(request))?.answer;

        return !stored || !!stored.error || stored.isEmpty || (stored.isList && (await this.tellsAboutItself()));
    }

    /** Sites in trouble may say nothing to every question. This answer is never empty. */
    private async tellsAboutItself(): Promise<boolean> {
        return promiseWorks(this.callSite(SITE_INFO_FUNCTION, {}, { typeExpected: 'record', reusePending: true }));
    }

    /** Without an answer of the site: gives a stored one in its place, or fails. */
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

    private giveStored({ answers, preSets }: OngoingRequest, { answer, isWrong }: StoredAnswer): void {
        this.oldAnswers += isWrong && !preSets.updateInBackground ? 1 : 0;
        answers.next(answer);
    }

    private async findStored(request: OngoingRequest): Promise<StoredAnswer | undefined> {
        const { cacheId, preSets } = request;
        const row = await this.cache.find(cacheId, preSets);

        if (!row) {
            return undefined;
        }

        const answer = new SiteAnswer(row.data);
        const isNothing =
            preSets.typeExpected === 'record'
                ? answer.isList || answer.isEmpty
                : preSets.mayBeEmpty === false && answer.isEmpty;
        if (isNothing) {
            // An older version of the app has kept what a site in trouble said.
            return undefined;
        }

        const isWrong = !row.expirationTime || this.newTries.some(start => row.expirationTime < start);
        // Also where the device's clock was put back since.
        const age = Math.abs(Date.now() - row.expirationTime);
        // What a site in trouble has said is soon asked again.
        const updateFrequency = answer.isEmpty ? UPDATE_FREQUENCY.USUALLY : preSets.updateFrequency;

        return {
            answer,
            isFresh: !isWrong && age <= this.site.getExpirationDelay(updateFrequency),
            isWrong,
            owner: { component: row.component ?? undefined, componentId: row.componentId ?? undefined },
        };
    }

    /** The reader doesn't wait for it. */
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

    /** The newest request that gives what the caller would get by itself. */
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

/** Not all answers with a key have the same form, and a refusal is one as well. */
function applyEdit(json: string, edit: AnswerEdit): string {
    try {
        return edit(json);
    } catch {
        return json;
    }
}

/** Who needs the site's answer must not get an old one, and who is content with an old one must not get a failure. */
function acceptsSameAnswers(one: WSPreSets, other: WSPreSets): boolean {
    return (
        !one.updateInBackground === !other.updateInBackground &&
        !one.omitExpires === !other.omitExpires &&
        !one.forceOffline === !other.forceOffline &&
        (one.emergencyCache === false) === (other.emergencyCache === false)
    );
}
