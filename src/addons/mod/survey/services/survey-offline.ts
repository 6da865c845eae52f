import { Injectable } from '@angular/core';
import { CoreOwnRows } from '@core/classes/outbox/own-rows';
import { CoreTextUtils } from '@core/services/utils/text';
import { makeSingleton } from '@core/singletons/singletons';
import { SURVEY_TABLE, type SurveyAnswersRow } from './database/survey';
import type { SurveyAnswer } from './survey';

/** Keeps answers until the site has them. */
@Injectable({ providedIn: 'root' })
export class AddonModSurveyOfflineProvider {
    private readonly rows = new CoreOwnRows<SurveyAnswersRow>(SURVEY_TABLE);

    saveAnswers(
        surveyId: number,
        name: string,
        courseId: number,
        answers: SurveyAnswer[],
        siteId?: string,
    ): Promise<SurveyAnswersRow> {
        return this.rows.store(
            { surveyid: surveyId, name, courseid: courseId, answers: JSON.stringify(answers) },
            siteId,
        );
    }

    /** Whether answers of the user wait to be sent. */
    async hasAnswers(surveyId: number, siteId?: string): Promise<boolean> {
        return !!(await this.rows.find({ surveyid: surveyId }, siteId));
    }

    /** By the questions' names. */
    async getRefusedAnswers(surveyId: number, siteId?: string): Promise<Record<string, string>> {
        const row = await this.rows.findRefused({ surveyid: surveyId }, siteId);
        const answers = CoreTextUtils.parseJSON<SurveyAnswer[]>(row?.answers ?? '[]');

        return Object.fromEntries(answers.map(({ key, value }) => [key, value]));
    }
}

export const AddonModSurveyOffline = makeSingleton(AddonModSurveyOfflineProvider);
