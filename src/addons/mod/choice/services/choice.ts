/*
 * Reads a choice, its options and its results under cache keys made from the choice's id, and
 * passes the user's answers on. Submitting and deleting both go through `keepAndSend`, which
 * stores a row on the device before the sync service delivers it; the `Online` methods write
 * straight to the site and store nothing themselves. Reading and invalidating must agree on the
 * keys, and `keepAnswer` edits what is stored under the options' key.
 */
import { CoreTimeUtils } from '@core/services/utils/time';
import { Injectable } from '@angular/core';
import { CoreSite } from '@core/classes/site/site';
import type { WSPreSets } from '@core/classes/site/types';
import { type ActivityInstance, CoreCourseActivityServiceBase } from '@core/features/course/classes/activity-service';
import type { ActivityWsOptions } from '@core/features/course/services/types';
import { CoreUser } from '@core/features/user/services/user';
import { CoreSites } from '@core/services/sites';
import { CoreWS } from '@core/services/ws';
import type { WSStatusAnswer } from '@core/services/ws/types';
import { makeSingleton } from '@core/singletons/singletons';
import { CHOICE_PUBLISH, CHOICE_SHOW_RESULTS } from '@core/site-protocol/choice';
import { ignoreRefusal } from '@core/utils/site-refusals';
import { CHOICE_COMPONENT } from '../component';
import { AddonModChoiceOffline, type ChoiceResponseRow, getChosen, mergeOfflineAnswer } from './choice-offline';
import { AddonModChoiceSync, CHOICE_ANSWERS } from './choice-sync';

export interface ChoiceRecord extends ActivityInstance {
    allowupdate?: boolean;
    allowmultiple?: boolean;
    showresults?: number;
    publish?: number;

    /** Seconds as the site sends them; screens work with milliseconds. */
    timeopen?: number;
    timeclose?: number;

    /** Whether the options may be seen before the choice opens. */
    showpreview?: boolean;
}

export interface ChoiceOptionRecord {
    id: number;
    text: string;

    /** 0 for no limit. */
    maxanswers: number;
    /**
     * Counts the user's own answer too, so `mergeOfflineAnswer` moves it by one when `checked`
     * changes.
     */
    countanswers: number;

    /** The user has chosen it. */
    checked: boolean;
    disabled: boolean;
}

export interface ChoiceResultRecord {
    id: number;
    text: string;
    numberofuser: number;

    /** Per cent. */
    percentageamount: number;
    userresponses: { userid: number; fullname: string; profileimageurl: string }[];
}

/** Reads choices and their results, and takes the user's answers, also without a connection. */
@Injectable({ providedIn: 'root' })
export class AddonModChoiceProvider extends CoreCourseActivityServiceBase<ChoiceRecord> {
    static readonly RESULTS_NOT = CHOICE_SHOW_RESULTS.NOT;
    static readonly RESULTS_AFTER_ANSWER = CHOICE_SHOW_RESULTS.AFTER_ANSWER;
    static readonly RESULTS_AFTER_CLOSE = CHOICE_SHOW_RESULTS.AFTER_CLOSE;
    static readonly RESULTS_ALWAYS = CHOICE_SHOW_RESULTS.ALWAYS;
    static readonly PUBLISH_ANONYMOUS = CHOICE_PUBLISH.ANONYMOUS;

    constructor() {
        super({ modName: 'choice', component: CHOICE_COMPONENT });
    }

    /**
     * Takes the course module's id, while the methods for options, results and answers take the
     * `id` of the record returned here.
     */
    getChoice(courseId: number, cmId: number, options?: ActivityWsOptions): Promise<ChoiceRecord> {
        return this.getActivity(courseId, cmId, options);
    }

    /**
     * A caller's `preSets` replace the default as a whole, so the rare update frequency is lost
     * unless they repeat it. They are also spread after `cacheKey`: a key of their own would win,
     * and `invalidateOptions` and `keepAnswer` would then miss the stored options.
     */
    async getOptions(
        choiceId: number,
        options?: ActivityWsOptions,
        preSets: WSPreSets = { updateFrequency: CoreSite.FREQUENCY_RARELY },
    ): Promise<ChoiceOptionRecord[]> {
        const answer = await this.read<{ options: ChoiceOptionRecord[] }>(
            'mod_choice_get_choice_options',
            { choiceid: choiceId },
            { cacheKey: this.getCacheKey('options', choiceId), ...preSets },
            options,
        );

        return answer.options;
    }

    async getResults(choiceId: number, options?: ActivityWsOptions): Promise<ChoiceResultRecord[]> {
        const answer = await this.read<{ options: ChoiceResultRecord[] }>(
            'mod_choice_get_choice_results',
            { choiceid: choiceId },
            { cacheKey: this.getCacheKey('results', choiceId) },
            options,
        );

        return answer.options;
    }

    /** @param choice With its times in milliseconds. */
    canStudentSeeResults({ showresults, timeclose }: ChoiceRecord, hasAnswered: boolean): boolean {
        // `RESULTS_NOT` fits no case and gives false. A choice without a closing time never counts
        // as closed, and one that closes at this very millisecond does. Times still in seconds
        // would break this: 1,700,000,000 is far below the current time in milliseconds, so a
        // choice that is still open would pass as closed.
        return (
            showresults === AddonModChoiceProvider.RESULTS_ALWAYS ||
            (showresults === AddonModChoiceProvider.RESULTS_AFTER_CLOSE &&
                !!timeclose &&
                timeclose <= CoreTimeUtils.now()) ||
            (showresults === AddonModChoiceProvider.RESULTS_AFTER_ANSWER && hasAnswered)
        );
    }

    /**
     * @param known The user's answer before, as they know it. They are asked before they replace another one.
     * @returns Whether the site has the answer. If not, it gets it later.
     */
    submitResponse(
        choiceId: number,
        name: string,
        courseId: number,
        responses: number[],
        siteId?: string,
        known?: number[],
    ): Promise<boolean> {
        // With `deleting` at 0 the list is the whole new answer: if option 2 was chosen, [3]
        // leaves only option 3.
        return keepAndSend({ choiceid: choiceId, name, courseid: courseId, deleting: 0 }, responses, known, siteId);
    }

    async submitResponseOnline(choiceId: number, responses: number[], siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        await site.write(
            'mod_choice_submit_choice_response',
            { choiceid: choiceId, responses },
            { typeExpected: 'record' },
        );
    }

    /** Takes answers away: all of the user's when none is named. Returns like `submitResponse`. */
    deleteResponses(
        choiceId: number,
        name: string,
        courseId: number,
        responses: number[] = [],
        siteId?: string,
        known?: number[],
    ): Promise<boolean> {
        // With `deleting` at 1 the list names what goes: if 2 and 5 were chosen, [2] leaves 5 and
        // an empty list leaves none.
        return keepAndSend({ choiceid: choiceId, name, courseid: courseId, deleting: 1 }, responses, known, siteId);
    }

    async deleteResponsesOnline(choiceId: number, responses: number[], siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        const answer = await site.write<WSStatusAnswer>('mod_choice_delete_choice_responses', {
            choiceid: choiceId,
            responses,
        });

        // A reply can arrive and still report failure in its status. Without this check the caller
        // would take the answers as deleted.
        CoreWS.throwOnFailedStatus(answer, 'Cannot delete responses.');
    }

    /** Notes an answer that the site has: when the connection ends now, nobody is asked once more. */
    async keepAnswer(row: ChoiceResponseRow, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        // Changes the stored options in place of reading them again. Noting the same row twice
        // does no harm, since a count only moves when `checked` does.
        await site.editWsCacheForKey<{ options: ChoiceOptionRecord[] }>(
            this.getCacheKey('options', row.choiceid),
            stored => (stored.options = mergeOfflineAnswer(stored.options, row)),
        );
    }

    invalidateOptions(choiceId: number, siteId?: string): Promise<void> {
        return this.invalidate(this.getCacheKey('options', choiceId), siteId);
    }

    invalidateResults(choiceId: number, siteId?: string): Promise<void> {
        return this.invalidate(this.getCacheKey('results', choiceId), siteId);
    }

    /**
     * A refusal of the results leaves an empty list, so the options are still read and no profiles
     * are fetched. The options aren't used here; reading them puts them in the cache. A failure to
     * get them rejects the whole call.
     */
    override async readDetails({ id, course }: ChoiceRecord, options: ActivityWsOptions): Promise<void> {
        // Some sites keep the results from people before the choice opens.
        const [results = []] = await Promise.all([
            ignoreRefusal(this.getResults(id, options)),
            this.getOptions(id, options),
        ]);
        const userIds = results.flatMap(({ userresponses }) => userresponses.map(({ userid }) => userid));

        await CoreUser.prefetchProfiles(userIds, course, options.siteId);
    }

    protected override invalidateDetails({ id }: ChoiceRecord, siteId: string): Promise<unknown> {
        return this.invalidateAnswers(id, siteId);
    }

    async invalidateAnswers(choiceId: number, siteId?: string): Promise<void> {
        // Waits for both and swallows failures, so one that fails neither stops the other nor
        // reaches the caller.
        await Promise.allSettled([this.invalidateOptions(choiceId, siteId), this.invalidateResults(choiceId, siteId)]);
    }
}

export const AddonModChoice = makeSingleton(AddonModChoiceProvider);

async function keepAndSend(
    answer: Pick<ChoiceResponseRow, 'choiceid' | 'name' | 'courseid' | 'deleting'>,
    responses: number[],
    known: number[] | undefined,
    siteId?: string,
): Promise<boolean> {
    const { choiceid } = answer;
    // What it replaces on the device may not have reached the site.
    const earlier =
        (await AddonModChoiceOffline.find({ choiceid }, siteId)) ??
        (await AddonModChoiceOffline.findRefused({ choiceid }, siteId));
    // `seen` is the answer the user knew before the first unsent change, so a waiting or refused
    // row hands its own on, even when that is null. If the site has [1] and the user picks [2] and
    // then [3] offline, the row for [3] still carries what was noted for [1]. `known` counts only
    // when there is no such row, and null means nothing is known.
    const seen = earlier ? earlier.seen : known ? getChosen(known) : null;
    // Must come after the lookup of the earlier row, as the new one takes its place, and before
    // delivery, which works on the stored row.
    const row = await AddonModChoiceOffline.store({ ...answer, responses: JSON.stringify(responses), seen }, siteId);

    return AddonModChoiceSync.deliver(CHOICE_ANSWERS, row, siteId);
}
