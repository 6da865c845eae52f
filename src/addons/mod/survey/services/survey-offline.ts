import { Injectable } from '@angular/core';
import { CoreSites } from '@core/services/sites';
import { makeSingleton } from '@core/singletons/singletons';
import { SURVEY_TABLE, type SurveyAnswersRow } from './database/survey';
import type { SurveyAnswer } from './survey';

/** Keeps answers until the site has them. */
@Injectable({ providedIn: 'root' })
export class AddonModSurveyOfflineProvider {
    async saveAnswers(
        surveyId: number,
        name: string,
        courseId: number,
        answers: SurveyAnswer[],
        siteId?: string,
    ): Promise<SurveyAnswersRow> {
        const site = await CoreSites.getSite(siteId);
        const row: SurveyAnswersRow = {
            surveyid: surveyId,
            name,
            courseid: courseId,
            userid: site.getUserId() ?? 0,
            answers: JSON.stringify(answers),
            timecreated: Date.now(),
        };
        await site.getDb().insertRecord(SURVEY_TABLE, row);

        return row;
    }

    /** Whether answers of the user wait to be sent. */
    async hasAnswers(surveyId: number, siteId?: string): Promise<boolean> {
        const site = await CoreSites.getSite(siteId);
        const answers = { surveyid: surveyId, userid: site.getUserId() ?? 0 };

        return (await site.getDb().countRecords(SURVEY_TABLE, answers)) > 0;
    }
}

export const AddonModSurveyOffline = makeSingleton(AddonModSurveyOfflineProvider);
