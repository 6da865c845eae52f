import { Injectable } from '@angular/core';
import { CoreError } from '@core/classes/errors/error';
import { CoreWSError } from '@core/classes/errors/wserror';
import { CoreSite } from '@core/classes/site/site';
import { type ActivityInstance, CoreCourseActivityServiceBase } from '@core/features/course/classes/activity-service';
import type { ActivityWsOptions } from '@core/features/course/services/types';
import { CoreSites } from '@core/services/sites';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import { SURVEY_COMPONENT } from '../component';
import { AddonModSurveyOffline } from './survey-offline';
import { AddonModSurveySync, SURVEY_ANSWERS } from './survey-sync';

export interface SurveyRecord extends ActivityInstance {
    /** The user has answered it. */
    surveydone?: boolean | number;
}

export interface SurveyQuestionRecord {
    id: number;

    /** Markup. */
    text: string;

    /** Ids of the questions that belong to this one, separated by commas. */
    multi: string;

    /** Markup: how the sentences begin that its questions end. */
    intro: string;

    /** `SURVEY_FREE_TEXT`, or a scale. */
    type: number;

    /** Separated by commas. */
    options: string;

    /** Id of the question that this one belongs to; 0 for none. */
    parent: number;
}

export interface SurveyAnswer {
    key: string;
    value: string;
}

/** Reads surveys, and takes the user's answers, also without a connection. */
@Injectable({ providedIn: 'root' })
export class AddonModSurveyProvider extends CoreCourseActivityServiceBase<SurveyRecord> {
    static readonly COMPONENT = SURVEY_COMPONENT;

    constructor() {
        super({ modName: 'survey', component: SURVEY_COMPONENT });
    }

    getSurvey(courseId: number, cmId: number, options?: ActivityWsOptions): Promise<SurveyRecord> {
        return this.getActivity(courseId, cmId, options);
    }

    getSurveyById(courseId: number, surveyId: number, options?: ActivityWsOptions): Promise<SurveyRecord> {
        return this.getActivityByField(courseId, 'id', surveyId, options);
    }

    async getQuestions(surveyId: number, options?: ActivityWsOptions): Promise<SurveyQuestionRecord[]> {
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

        return questions;
    }

    invalidateSurveyData(courseId: number, siteId?: string): Promise<void> {
        return this.invalidateActivities(courseId, siteId);
    }

    invalidateQuestions(surveyId: number, siteId?: string): Promise<void> {
        return this.invalidate(this.getCacheKey('questions', surveyId), siteId);
    }

    /** @returns Whether the site has the answers. If not, it gets them later. */
    async submitAnswers(
        surveyId: number,
        name: string,
        courseId: number,
        answers: SurveyAnswer[],
        siteId?: string,
    ): Promise<boolean> {
        const row = await AddonModSurveyOffline.saveAnswers(surveyId, name, courseId, answers, siteId);

        return AddonModSurveySync.deliver(SURVEY_ANSWERS, row, siteId);
    }

    async submitAnswersOnline(surveyId: number, answers: SurveyAnswer[], siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        const { status, warnings } = await site.write<{
            status?: boolean;
            warnings?: { warningcode: string; message: string }[];
        }>('mod_survey_submit_answers', { surveyid: surveyId, answers });

        if (status === undefined) {
            // No refusal: it is asked later what has become of them.
            throw new CoreError(Translate.instant('core.errorinvalidresponse'));
        }
        if (!status) {
            throw new CoreWSError(
                warnings?.[0] ?? {
                    warningcode: 'answersrefused',
                    message: Translate.instant('addon.mod_survey.cannotsubmitsurvey'),
                },
            );
        }
    }

    protected override invalidateDetails({ id }: SurveyRecord, siteId: string): Promise<unknown> {
        return this.invalidateQuestions(id, siteId);
    }
}

export const AddonModSurvey = makeSingleton(AddonModSurveyProvider);
