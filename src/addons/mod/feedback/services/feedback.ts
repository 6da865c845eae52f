import { Injectable } from '@angular/core';
import { CoreInternalError } from '@core/classes/errors/internalerror';
import { CoreWSError } from '@core/classes/errors/wserror';
import { CoreSite } from '@core/classes/site/site';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreCourseActivityServiceBase } from '@core/features/course/classes/activity-service';
import { CoreCourseLogHelper } from '@core/features/course/services/log-helper';
import type { ActivityWsOptions } from '@core/features/course/services/types';
import { CoreSites } from '@core/services/sites';
import { FEEDBACK_HIDE_NO_SELECT, FEEDBACK_SEPARATORS } from '@core/site-protocol/feedback';
import { makeSingleton } from '@core/singletons/singletons';
import { ignoreErrors, promiseWorks } from '@core/utils/promises';
import { readReceipt } from '@core/utils/read-id';
import { ignoreRefusal } from '@core/utils/site-refusals';
import { FEEDBACK_COMPONENT } from '../component';
import { AddonModFeedbackOffline } from './feedback-offline';
import { cutPage, fillStoredValues } from './pages';
import { processPage } from './process-page';
import type {
    FeedbackAccessInfo,
    FeedbackAnalysis,
    FeedbackAttempt,
    FeedbackItem,
    FeedbackNonRespondents,
    FeedbackPageItems,
    FeedbackPageResponses,
    FeedbackProcessPageOptions,
    FeedbackProcessPageResult,
    FeedbackRecord,
    FeedbackResponsesAnalysis,
    FeedbackValue,
} from './types';

/** As many requests travel as one. */
const PAGES_AT_ONCE = 10;

/** Options of what is read for one group. */
export interface FeedbackGroupOptions extends ActivityWsOptions {
    /** 0 for all participants. */
    groupId?: number;

    /** Begins at 0. */
    page?: number;
}

declare module '@core/singletons/events' {
    interface CoreEventsData {
        addon_mod_feedback_form_submitted: { feedbackId: number; tab: string; offline: boolean };
    }
}

/** Reads feedback forms and what came out, and takes the user's answers page by page, also without a connection. */
@Injectable({ providedIn: 'root' })
export class AddonModFeedbackProvider extends CoreCourseActivityServiceBase<FeedbackRecord> {
    static readonly COMPONENT = FEEDBACK_COMPONENT;
    static readonly FORM_SUBMITTED = 'addon_mod_feedback_form_submitted';
    static readonly PER_PAGE = 20;
    static readonly LINE_SEP = FEEDBACK_SEPARATORS.LINE;
    static readonly MULTICHOICE_TYPE_SEP = FEEDBACK_SEPARATORS.MULTICHOICE_TYPE;
    static readonly MULTICHOICE_ADJUST_SEP = FEEDBACK_SEPARATORS.MULTICHOICE_ADJUST;
    static readonly MULTICHOICERATED_VALUE_SEP = FEEDBACK_SEPARATORS.MULTICHOICERATED_VALUE;
    static readonly MULTICHOICE_HIDENOSELECT = FEEDBACK_HIDE_NO_SELECT;

    constructor() {
        super({ modName: 'feedback', component: FEEDBACK_COMPONENT });
    }

    // Reading.

    getFeedback(courseId: number, cmId: number, options?: ActivityWsOptions): Promise<FeedbackRecord> {
        return this.getActivity(courseId, cmId, options);
    }

    getFeedbackDataByKey(
        courseId: number,
        key: string & keyof FeedbackRecord,
        value: unknown,
        options?: ActivityWsOptions,
    ): Promise<FeedbackRecord> {
        return this.getActivityByField(courseId, key, value, options);
    }

    getFeedbackAccessInformation(feedbackId: number, options?: ActivityWsOptions): Promise<FeedbackAccessInfo> {
        return this.readData('feedback_access_information', feedbackId, 'access', {}, options);
    }

    /** All items of the form, page breaks included. */
    getItems(feedbackId: number, options?: ActivityWsOptions): Promise<Pick<FeedbackPageItems, 'items' | 'warnings'>> {
        return this.readData('items', feedbackId, 'items', {}, options, CoreSite.FREQUENCY_SOMETIMES);
    }

    /** What the site shows of a page to somebody with the user's answers. */
    async getPageItems(feedbackId: number, page: number, siteId?: string): Promise<FeedbackPageItems> {
        const site = await CoreSites.getSite(siteId);

        // By itself: when the answers can't be read, what travels with them fails as well.
        return site.write('mod_feedback_get_page_items', { feedbackid: feedbackId, page }, { skipQueue: true });
    }

    /** What has been answered so far, summed up. */
    getAnalysis(feedbackId: number, { groupId, ...options }: FeedbackGroupOptions = {}): Promise<FeedbackAnalysis> {
        return this.readData(
            'analysis',
            feedbackId,
            `analysis:${groupId ?? 0}`,
            groupId ? { groupid: groupId } : {},
            options,
        );
    }

    getNonRespondents(feedbackId: number, options: FeedbackGroupOptions = {}): Promise<FeedbackNonRespondents> {
        return this.readPage('non_respondents', feedbackId, 'nonrespondents', options);
    }

    getResponsesAnalysis(feedbackId: number, options: FeedbackGroupOptions = {}): Promise<FeedbackResponsesAnalysis> {
        return this.readPage('responses_analysis', feedbackId, 'responses', options);
    }

    async getAllNonRespondents(
        feedbackId: number,
        options: FeedbackGroupOptions = {},
    ): Promise<FeedbackNonRespondents & { page: number }> {
        const answers = await readPages(
            page => this.getNonRespondents(feedbackId, { ...options, page }),
            ({ users, total }) => [[users, total]],
        );

        return {
            page: answers.length - 1,
            users: answers.flatMap(({ users }) => users),
            total: answers[answers.length - 1].total,
        };
    }

    async getAllResponsesAnalysis(
        feedbackId: number,
        options: FeedbackGroupOptions = {},
    ): Promise<FeedbackResponsesAnalysis & { page: number }> {
        const answers = await this.readResponses(feedbackId, options);

        return {
            ...answers[answers.length - 1],
            page: answers.length - 1,
            attempts: answers.flatMap(({ attempts }) => attempts),
            anonattempts: answers.flatMap(({ anonattempts }) => anonattempts),
        };
    }

    /** Finds a response among all that were given. */
    async getAttempt(
        feedbackId: number,
        attemptId: number,
        options: FeedbackGroupOptions = {},
    ): Promise<FeedbackAttempt> {
        const find = ({ attempts, anonattempts }: FeedbackResponsesAnalysis): FeedbackAttempt | undefined =>
            [...attempts, ...anonattempts].find(({ id }) => id === attemptId);
        const answers = await this.readResponses(feedbackId, options, answer => !!find(answer));
        const [attempt] = answers.flatMap(answer => find(answer) ?? []);

        if (!attempt) {
            throw new CoreInternalError('Attempt not found.');
        }

        return attempt;
    }

    /** When the site has last heard of the user's unfinished answers, in seconds. 0 when there are none. */
    async getCurrentCompletedTimeModified(feedbackId: number, options?: ActivityWsOptions): Promise<number> {
        try {
            const { feedback } = await this.readData<{ feedback: { timemodified: number } }>(
                'current_completed_tmp',
                feedbackId,
                'unfinished',
                {},
                options,
            );

            return feedback.timemodified;
        } catch (error) {
            // No answer is no word on that: what another device has saved would be replaced.
            if (error instanceof CoreWSError) {
                return 0;
            }

            throw error;
        }
    }

    /** Whether the user has handed in the form. */
    isCompleted(feedbackId: number, options?: ActivityWsOptions): Promise<boolean> {
        return promiseWorks(this.getLastCompleted(feedbackId, options));
    }

    /** The user's last finished response. Rejects when there is none. */
    async getLastCompleted(feedbackId: number, options?: ActivityWsOptions): Promise<{ timemodified: number }> {
        const { completed } = await this.readData<{ completed: { timemodified: number } }>(
            'last_completed',
            feedbackId,
            'completed',
            {},
            { ...options, cmId: undefined },
            CoreSite.FREQUENCY_RARELY,
        );

        return completed;
    }

    // Answering.

    /** The page at which the user goes on. */
    async getResumePage(feedbackId: number, options?: ActivityWsOptions): Promise<number> {
        const page = await AddonModFeedbackOffline.getLastPage(feedbackId, options?.siteId);
        if (page !== undefined) {
            return page;
        }

        const cacheKey = this.getDataKey(feedbackId, 'resume');
        const { gopage } = await this.read<{ gopage: number }>(
            'mod_feedback_launch_feedback',
            { feedbackid: feedbackId },
            { cacheKey },
            options,
        );

        return Math.max(gopage, 0);
    }

    /** The unfinished answers, or else those of the last response. */
    async getCurrentValues(feedbackId: number, options?: ActivityWsOptions): Promise<FeedbackValue[]> {
        const { responses } = await this.readData<{ responses: FeedbackValue[] }>(
            'unfinished_responses',
            feedbackId,
            'values',
            {},
            options,
        );

        return responses.length ? responses : this.getFinishedValues(feedbackId, options);
    }

    /** The answers of the user's last finished response. */
    async getFinishedValues(feedbackId: number, options?: ActivityWsOptions): Promise<FeedbackValue[]> {
        const { responses } = await this.readData<{ responses: FeedbackValue[] }>(
            'finished_responses',
            feedbackId,
            'values',
            {},
            options,
        );

        return responses;
    }

    /** The unfinished answers that the site has now. What the device remembers of them stays as the user has seen it. */
    async getValuesOnSite(feedbackId: number, siteId?: string): Promise<FeedbackValue[]> {
        const site = await CoreSites.getSite(siteId);
        const { responses } = await site.write<{ responses: FeedbackValue[] }>(
            'mod_feedback_get_unfinished_responses',
            { feedbackid: feedbackId },
        );

        return responses;
    }

    /** Gives items what the user has answered, on the site or on the device. */
    async fillValues(feedbackId: number, items: FeedbackItem[], options?: ActivityWsOptions): Promise<FeedbackItem[]> {
        const values = await ignoreErrors(this.getCurrentValues(feedbackId, options));

        return fillItems(feedbackId, items, values, options?.siteId);
    }

    /** A page with the user's answers. Without the site, the device works out what belongs on it. */
    async getPageItemsWithValues(
        feedbackId: number,
        page: number,
        options?: ActivityWsOptions,
    ): Promise<FeedbackPageItems> {
        const answer = await this.readPageOnSite(feedbackId, page, options);
        if (!answer) {
            return this.readPageOnDevice(feedbackId, page, options);
        }

        // Whoever goes on from an empty field, or from an older answer, would replace what the site has.
        const values = await ignoreRefusal(
            this.getCurrentValues(feedbackId, { ...options, readingStrategy: ReadingStrategy.ONLY_NETWORK }),
        );

        return { ...answer, items: await fillItems(feedbackId, answer.items, values, options?.siteId) };
    }

    /** A page for who looks for the way through the form: what the site has as answers doesn't matter. */
    async getPage(feedbackId: number, page: number, options?: ActivityWsOptions): Promise<FeedbackPageItems> {
        return (
            (await this.readPageOnSite(feedbackId, page, options)) ?? this.readPageOnDevice(feedbackId, page, options)
        );
    }

    /** The next page with something on it, beginning with `page`. */
    async getPageJumpTo(
        feedbackId: number,
        page: number,
        changePage: -1 | 1,
        { cmId, siteId }: ActivityWsOptions = {},
    ): Promise<number | false> {
        const options = { cmId, siteId, readingStrategy: ReadingStrategy.PREFER_CACHE };
        const { items, hasnextpage, hasprevpage } = await this.getPage(feedbackId, page, options);

        if (items.length) {
            return page;
        }

        return (changePage > 0 ? hasnextpage : hasprevpage)
            ? this.getPageJumpTo(feedbackId, page + changePage, changePage, options)
            : false;
    }

    private async readPageOnSite(
        feedbackId: number,
        page: number,
        options?: ActivityWsOptions,
    ): Promise<FeedbackPageItems | undefined> {
        const stored = await ignoreErrors(AddonModFeedbackOffline.getPages(feedbackId, options?.siteId), []);

        // Earlier answers decide what is on the page, and the site may not have them yet.
        return stored.some(earlier => earlier.page < page)
            ? undefined
            : ignoreErrors(this.getPageItems(feedbackId, page, options?.siteId));
    }

    private async readPageOnDevice(
        feedbackId: number,
        page: number,
        options?: ActivityWsOptions,
    ): Promise<FeedbackPageItems> {
        const { items, warnings } = await this.getItems(feedbackId, options);

        return { ...cutPage(await this.fillValues(feedbackId, items, options), page), warnings };
    }

    /** Takes the answers of a page, on the site or on the device, and tells where the user goes from there. */
    processPage(
        feedbackId: number,
        page: number,
        responses: FeedbackPageResponses,
        options: FeedbackProcessPageOptions,
    ): Promise<FeedbackProcessPageResult> {
        return processPage(feedbackId, page, responses, options);
    }

    async processPageOnline(
        feedbackId: number,
        page: number,
        responses: FeedbackPageResponses,
        goPrevious: boolean,
        siteId?: string,
    ): Promise<FeedbackProcessPageResult> {
        const site = await CoreSites.getSite(siteId);
        const answer = await site.write<FeedbackProcessPageResult>('mod_feedback_process_page', {
            feedbackid: feedbackId,
            page,
            responses: Object.entries(responses)
                .filter(([, value]) => value !== null && value !== undefined)
                .map(([name, value]) => ({ name, value })),
            goprevious: goPrevious,
        });

        readReceipt(answer, 'completed');

        // Without a connection, the form is to show what the site has now. Nobody waits for that.
        await ignoreErrors(this.invalidateCurrentValuesData(feedbackId, site.getId()));
        void ignoreErrors(this.getCurrentValues(feedbackId, { siteId: site.getId() }));

        return answer;
    }

    override logView(id: number, siteId?: string): Promise<void> {
        return this.log(id, false, siteId);
    }

    /** Tells the site that the user has seen the form itself. */
    logFormView(id: number, siteId?: string): Promise<void> {
        return this.log(id, true, siteId);
    }

    // Forgetting.

    invalidateAllFeedbackData(feedbackId: number, siteId?: string): Promise<void> {
        return this.invalidateData(feedbackId, '', siteId);
    }

    invalidateNonRespondentsData(feedbackId: number, siteId?: string): Promise<void> {
        return this.invalidateData(feedbackId, 'nonrespondents', siteId);
    }

    invalidateResponsesAnalysisData(feedbackId: number, siteId?: string): Promise<void> {
        return this.invalidateData(feedbackId, 'responses', siteId);
    }

    invalidateCurrentValuesData(feedbackId: number, siteId?: string): Promise<void> {
        return this.invalidateData(feedbackId, 'values', siteId);
    }

    protected override invalidateDetails({ id }: FeedbackRecord, siteId: string): Promise<unknown> {
        return this.invalidateAllFeedbackData(id, siteId);
    }

    private log(feedbackid: number, moduleviewed: boolean, siteId?: string): Promise<void> {
        return CoreCourseLogHelper.log(
            'mod_feedback_view_feedback',
            { feedbackid, moduleviewed },
            FEEDBACK_COMPONENT,
            feedbackid,
            siteId,
        );
    }

    private readResponses(
        feedbackId: number,
        options: FeedbackGroupOptions,
        isLast?: (answer: FeedbackResponsesAnalysis) => boolean,
    ): Promise<FeedbackResponsesAnalysis[]> {
        return readPages(
            page => this.getResponsesAnalysis(feedbackId, { ...options, page }),
            ({ attempts, totalattempts, anonattempts, totalanonattempts }) => [
                [attempts, totalattempts],
                [anonattempts, totalanonattempts],
            ],
            isLast,
        );
    }

    private readData<Answer>(
        functionName: string,
        feedbackId: number,
        kind: string,
        parameters: Record<string, unknown>,
        options?: ActivityWsOptions,
        updateFrequency?: number,
    ): Promise<Answer> {
        return this.read(
            `mod_feedback_get_${functionName}`,
            { feedbackid: feedbackId, ...parameters },
            { cacheKey: this.getDataKey(feedbackId, kind), updateFrequency, typeExpected: 'record' },
            options,
        );
    }

    private readPage<Answer>(
        functionName: string,
        feedbackId: number,
        kind: string,
        { groupId = 0, page = 0, ...options }: FeedbackGroupOptions,
    ): Promise<Answer> {
        const parameters = { groupid: groupId, page, perpage: AddonModFeedbackProvider.PER_PAGE };

        return this.readData(functionName, feedbackId, `${kind}:${groupId}`, parameters, options);
    }

    /** What belongs to a feedback begins alike, so that all of it can be forgotten at once. */
    private getDataKey(feedbackId: number, kind: string): string {
        return this.getCacheKey('data', feedbackId, kind);
    }

    private async invalidateData(feedbackId: number, kind: string, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        await site.invalidateWsCacheForKeyStartingWith(this.getDataKey(feedbackId, kind));
    }
}

export const AddonModFeedback = makeSingleton(AddonModFeedbackProvider);

async function fillItems(
    feedbackId: number,
    items: FeedbackItem[],
    values: FeedbackValue[] = [],
    siteId?: string,
): Promise<FeedbackItem[]> {
    for (const item of items.filter(({ hasvalue }) => hasvalue)) {
        item.rawValue = values.find(value => value.item === item.id)?.value ?? item.rawValue;
    }
    fillStoredValues(items, await ignoreErrors(AddonModFeedbackOffline.getAnswers(feedbackId, siteId), []));

    return items;
}

/**
 * Reads the pages of an answer, several at once after the first.
 *
 * @param getLists What a page lists, with the number of all entries on the site. It can count some that it never shows.
 * @param isLast Whether the caller needs no page after this one.
 */
async function readPages<Answer>(
    read: (page: number) => Promise<Answer>,
    getLists: (answer: Answer) => [unknown[], number][],
    isLast: (answer: Answer) => boolean = () => false,
): Promise<Answer[]> {
    const answers = [await read(0)];
    const lengths = getLists(answers[0]).map(([{ length }, total]) => length && Math.ceil(total / length));
    const count = Math.max(...lengths);
    const isEmpty = (answer: Answer): boolean => getLists(answer).every(([{ length }]) => !length);

    while (answers.length < count && !answers.some(answer => isLast(answer) || isEmpty(answer))) {
        const next = Array.from({ length: Math.min(PAGES_AT_ONCE, count - answers.length) }, (_, index) =>
            read(answers.length + index),
        );
        answers.push(...(await Promise.all(next)));
    }

    return answers;
}
