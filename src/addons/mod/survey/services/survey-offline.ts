/*
 * Keeps sets of survey answers on the device, found by the survey's id; the shared class does the
 * work, given the table and its extra column.
 */
import { type ActivityAnswerRow, CoreActivityAnswers } from '@core/features/course/classes/activity-answers';

export interface SurveyAnswersRow extends ActivityAnswerRow {
    surveyid: number;

    /** A list of `SurveyAnswer` in JSON. */
    answers: string;
}

export const AddonModSurveyOffline = new CoreActivityAnswers<SurveyAnswersRow>({
    table: 'addon_mod_survey_answers',
    schema: 'AddonModSurveyOfflineProvider',
    id: 'surveyid',
    columns: [{ name: 'answers', type: 'TEXT' }],
});
