import { Injectable } from '@angular/core';
import { CoreError } from '@core/classes/errors/error';
import { CoreWSError } from '@core/classes/errors/wserror';
import { CoreSite } from '@core/classes/site/site';
import type { WSPreSets } from '@core/classes/site/types';
import { type ActivityInstance, getActivityInstance } from '@core/features/course/services/activity-instances';
import { CoreCourseLogHelper } from '@core/features/course/services/log-helper';
import type { ActivityWsOptions } from '@core/features/course/services/types';
import { CoreFilepool } from '@core/services/filepool';
import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import { CoreUtils } from '@core/services/utils/utils';
import { makeSingleton } from '@core/singletons/singletons';
import { CHOICE_PUBLISH, CHOICE_SHOW_RESULTS } from '@core/site-protocol/choice';
import { CHOICE_COMPONENT } from '../component';
import { AddonModChoiceOffline } from './choice-offline';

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

interface Answer {
    choiceId: number;
    name: string;
    courseId: number;
    responses: number[];
    deleting: boolean;
}

interface Warning {
    warningcode: string;
    message: string;
}

/** Reads choices and their results, and takes the user's answers, also without a connection. */
@Injectable({ providedIn: 'root' })
export class AddonModChoiceProvider {
    static readonly COMPONENT = CHOICE_COMPONENT;
    static readonly RESULTS_NOT = CHOICE_SHOW_RESULTS.NOT;
    static readonly RESULTS_AFTER_ANSWER = CHOICE_SHOW_RESULTS.AFTER_ANSWER;
    static readonly RESULTS_AFTER_CLOSE = CHOICE_SHOW_RESULTS.AFTER_CLOSE;
    static readonly RESULTS_ALWAYS = CHOICE_SHOW_RESULTS.ALWAYS;
    static readonly PUBLISH_ANONYMOUS = CHOICE_PUBLISH.ANONYMOUS;

    protected readonly ROOT_CACHE_KEY = 'zqaModChoice:';

    getChoice(courseId: number, cmId: number, options: ActivityWsOptions = {}): Promise<ChoiceRecord> {
        return this.getChoiceByDataKey(courseId, 'coursemodule', cmId, options);
    }

    /** Finds a choice of a course by one of its fields. */
    getChoiceByDataKey(
        courseId: number,
        key: keyof ChoiceRecord,
        value: unknown,
        options: ActivityWsOptions = {},
    ): Promise<ChoiceRecord> {
        return getActivityInstance<ChoiceRecord>(
            {
                courseId,
                functionName: 'mod_choice_get_choices_by_courses',
                listName: 'choices',
                cacheKey: this.getChoiceDataCacheKey(courseId),
                component: AddonModChoiceProvider.COMPONENT,
            },
            key,
            value,
            options,
        );
    }

    async getOptions(choiceId: number, options: ActivityWsOptions = {}): Promise<ChoiceOptionRecord[]> {
        const site = await CoreSites.getSite(options.siteId);
        const answer = await site.read<{ options: ChoiceOptionRecord[] }>(
            'mod_choice_get_choice_options',
            { choiceid: choiceId },
            {
                cacheKey: this.getChoiceOptionsCacheKey(choiceId),
                updateFrequency: CoreSite.FREQUENCY_RARELY,
                ...this.getPreSets(options),
            },
        );

        return answer.options;
    }

    async getResults(choiceId: number, options: ActivityWsOptions = {}): Promise<ChoiceResultRecord[]> {
        const site = await CoreSites.getSite(options.siteId);
        const answer = await site.read<{ options: ChoiceResultRecord[] }>(
            'mod_choice_get_choice_results',
            { choiceid: choiceId },
            { cacheKey: this.getChoiceResultsCacheKey(choiceId), ...this.getPreSets(options) },
        );

        return answer.options;
    }

    /** @param choice With its times in milliseconds. */
    canStudentSeeResults({ showresults, timeclose }: ChoiceRecord, hasAnswered: boolean): boolean {
        return (
            showresults === AddonModChoiceProvider.RESULTS_ALWAYS ||
            (showresults === AddonModChoiceProvider.RESULTS_AFTER_CLOSE && !!timeclose && timeclose <= Date.now()) ||
            (showresults === AddonModChoiceProvider.RESULTS_AFTER_ANSWER && hasAnswered)
        );
    }

    /** @returns Whether the site has the answer. If not, it gets it later. */
    submitResponse(
        choiceId: number,
        name: string,
        courseId: number,
        responses: number[],
        siteId?: string,
    ): Promise<boolean> {
        return this.sendOrStore({ choiceId, name, courseId, responses, deleting: false }, siteId);
    }

    async submitResponseOnline(choiceId: number, responses: number[], siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        await site.write('mod_choice_submit_choice_response', { choiceid: choiceId, responses });
        await this.invalidateAnswers(choiceId, site.getId());
    }

    /** Takes answers away: all of the user's when none is named. Returns like `submitResponse`. */
    deleteResponses(
        choiceId: number,
        name: string,
        courseId: number,
        responses: number[] = [],
        siteId?: string,
    ): Promise<boolean> {
        return this.sendOrStore({ choiceId, name, courseId, responses, deleting: true }, siteId);
    }

    async deleteResponsesOnline(choiceId: number, responses: number[], siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        const { status, warnings } = await site.write<{ status: boolean; warnings?: Warning[] }>(
            'mod_choice_delete_choice_responses',
            { choiceid: choiceId, responses },
        );

        if (!status) {
            throw warnings?.length ? new CoreWSError(warnings[0]) : new CoreError('Cannot delete responses.');
        }

        await this.invalidateAnswers(choiceId, site.getId());
    }

    async invalidateContent(moduleId: number, courseId: number, siteId?: string): Promise<void> {
        const usedSiteId = siteId ?? CoreSites.getCurrentSiteId();
        const { id } = await this.getChoice(courseId, moduleId, { siteId: usedSiteId });

        await Promise.all([
            this.invalidateChoiceData(courseId, usedSiteId),
            this.invalidateOptions(id, usedSiteId),
            this.invalidateResults(id, usedSiteId),
            CoreFilepool.invalidateFilesByComponent(usedSiteId, AddonModChoiceProvider.COMPONENT, moduleId),
        ]);
    }

    async invalidateChoiceData(courseId: number, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        await site.invalidateWsCacheForKey(this.getChoiceDataCacheKey(courseId));
    }

    async invalidateOptions(choiceId: number, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        await site.invalidateWsCacheForKey(this.getChoiceOptionsCacheKey(choiceId));
    }

    async invalidateResults(choiceId: number, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        await site.invalidateWsCacheForKey(this.getChoiceResultsCacheKey(choiceId));
    }

    logView(choiceId: number, siteId?: string): Promise<void> {
        return CoreCourseLogHelper.log(
            'mod_choice_view_choice',
            { choiceid: choiceId },
            AddonModChoiceProvider.COMPONENT,
            choiceId,
            siteId,
        );
    }

    protected getChoiceDataCacheKey(courseId: number): string {
        return `${this.ROOT_CACHE_KEY}choice:${courseId}`;
    }

    protected getChoiceOptionsCacheKey(choiceId: number): string {
        return `${this.ROOT_CACHE_KEY}options:${choiceId}`;
    }

    protected getChoiceResultsCacheKey(choiceId: number): string {
        return `${this.ROOT_CACHE_KEY}results:${choiceId}`;
    }

    /** An answer that waits stays until the site has accepted the newer one. */
    private async sendOrStore(answer: Answer, siteId = CoreSites.getCurrentSiteId()): Promise<boolean> {
        const { choiceId, name, courseId, responses, deleting } = answer;
        const store = async (): Promise<false> => {
            await AddonModChoiceOffline.saveResponse(choiceId, name, courseId, responses, deleting, siteId);

            return false;
        };

        if (!CoreNetwork.isOnline() || (await CoreSites.getSite(siteId)).isSilent()) {
            return store();
        }

        try {
            await (deleting
                ? this.deleteResponsesOnline(choiceId, responses, siteId)
                : this.submitResponseOnline(choiceId, responses, siteId));
        } catch (error) {
            if (CoreUtils.isRefusedBySite(error)) {
                throw error;
            }

            return store();
        }

        await AddonModChoiceOffline.deleteResponse(choiceId, siteId);

        return true;
    }

    private async invalidateAnswers(choiceId: number, siteId: string): Promise<void> {
        await Promise.allSettled([this.invalidateOptions(choiceId, siteId), this.invalidateResults(choiceId, siteId)]);
    }

    private getPreSets({ cmId, readingStrategy }: ActivityWsOptions): WSPreSets {
        return {
            component: AddonModChoiceProvider.COMPONENT,
            componentId: cmId,
            ...CoreSites.getReadingStrategyPreSets(readingStrategy),
        };
    }
}

export const AddonModChoice = makeSingleton(AddonModChoiceProvider);
