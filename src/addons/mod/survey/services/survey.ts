/*
 * Reads surveys and their questions, and brings the user's answers to the site. submitAnswers
 * stores the set on the device before it asks AddonModSurveySync to deliver it, so a failed
 * request loses nothing. The delivery comes back here through SURVEY_ANSWERS: submitAnswersOnline
 * makes the request, and keepAnswered notes its success in the stored list. Whoever calls
 * submitAnswersOnline directly skips that protection.
 */
import { Injectable } from '@angular/core';
import { CoreError } from '@core/classes/errors/error';
import { CoreWSError } from '@core/classes/errors/wserror';
import { CoreSite } from '@core/classes/site/site';
import { type ActivityInstance, CoreCourseActivityServiceBase } from '@core/features/course/classes/activity-service';
import type { ActivityWsOptions } from '@core/features/course/services/types';
import { CoreSites } from '@core/services/sites';
import { CoreTextUtils } from '@core/services/utils/text';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import { SURVEY_COMPONENT } from '../component';
import { formatQuestions, type SurveyFormQuestion, type SurveyQuestionRecord } from './questions';
import { AddonModSurveyOffline, type SurveyAnswersRow } from './survey-offline';
import { AddonModSurveySync, SURVEY_ANSWERS } from './survey-sync';

export interface SurveyRecord extends ActivityInstance {
    /** The user has answered it. */
    surveydone?: boolean | number;
}

export interface SurveyAnswer {
    /**
     * Name of the question, such as "q11".
     */
    key: string;
    /**
     * Number of the chosen option as text, counted from 1, or the user's own words.
     */
    value: string;
}

/** Reads surveys, and takes the user's answers, also without a connection. */
@Injectable({ providedIn: 'root' })
export class AddonModSurveyProvider extends CoreCourseActivityServiceBase<SurveyRecord> {
    constructor() {
        super({ modName: 'survey', component: SURVEY_COMPONENT });
    }

    async getQuestions(surveyId: number, options?: ActivityWsOptions): Promise<SurveyFormQuestion[]> {
        const { questions } = await this.read<{ questions: SurveyQuestionRecord[] }>(
            'mod_survey_get_questions',
            { surveyid: surveyId },
            {
                cacheKey: this.getCacheKey('questions', surveyId),
                updateFrequency: CoreSite.FREQUENCY_RARELY,
                typeExpected: 'record',
            },
            options,
        );

        // Done at each reading, after the request or the stored copy has supplied the site's own
        // records.
        return formatQuestions(questions);
    }

    /** @returns Whether the site has the answers. If not, it gets them later. */
    async submitAnswers(
        surveyId: number,
        name: string,
        courseId: number,
        answers: SurveyAnswer[],
        siteId?: string,
    ): Promise<boolean> {
        const row = await AddonModSurveyOffline.store(
            { surveyid: surveyId, name, courseid: courseId, answers: JSON.stringify(answers) },
            siteId,
        );

        // Gives false while the answers wait for a later attempt, and rejects when the site has
        // refused them.
        return AddonModSurveySync.deliver(SURVEY_ANSWERS, row, siteId);
    }

    /**
     * Returns normally only if the site accepted the answers. The kind of error tells the rest:
     * CoreWSError is a refusal, CoreError leaves the outcome open.
     */
    async submitAnswersOnline(surveyId: number, answers: SurveyAnswer[], siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        const { status, warnings } = await site.write<{
            status?: boolean;
            warnings?: { warningcode: string; message: string }[];
        }>('mod_survey_submit_answers', { surveyid: surveyId, answers });

        if (status === undefined) {
            // No refusal: it is asked later what has become of them.
            throw new CoreError(Translate.instant('core.errorunreadableanswer'));
        }
        // Only an answer with a false status gets here. The site's first warning gives the reason;
        // an empty list has none, so the app's own sentence takes its place.
        if (!status) {
            throw new CoreWSError(
                warnings?.[0] ?? {
                    warningcode: 'answersrefused',
                    message: Translate.instant('addon.mod_survey.cannotsubmitsurvey'),
                },
            );
        }
    }

    /** Notes that the site has the answers: when the connection ends now, nobody is asked once more. */
    async keepAnswered({ surveyid, courseid }: SurveyAnswersRow, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        // Changes the stored records in place. A list without this survey stays as it is.
        await site.editWsCacheForKey<{ surveys: SurveyRecord[] }>(this.getListKey(courseid), ({ surveys }) =>
            surveys.filter(({ id }) => id === surveyid).forEach(survey => (survey.surveydone = true)),
        );
    }

    /** Nobody sees the questions again. */
    override async readDetails({ id, surveydone }: SurveyRecord, options: ActivityWsOptions): Promise<unknown> {
        // The site may say 1 instead of true; both count as answered.
        return surveydone ? undefined : this.getQuestions(id, options);
    }

    invalidateQuestions(surveyId: number, siteId?: string): Promise<void> {
        // Must be the key under which getQuestions stores them, or the old questions would stay
        // valid.
        return this.invalidate(this.getCacheKey('questions', surveyId), siteId);
    }

    protected override invalidateDetails({ id }: SurveyRecord, siteId: string): Promise<unknown> {
        return this.invalidateQuestions(id, siteId);
    }
}

export const AddonModSurvey = makeSingleton(AddonModSurveyProvider);

/** By the questions' names. @param answers A list of `SurveyAnswer` in JSON. */
export function parseAnswers(answers = '[]'): Record<string, string> {
    // Turns [{ key: 'q11', value: '3' }] into { q11: '3' }. Of two entries with the same key the
    // last one wins, and without answers the result is empty.
    return Object.fromEntries(CoreTextUtils.parseJSON<SurveyAnswer[]>(answers).map(({ key, value }) => [key, value]));
}
