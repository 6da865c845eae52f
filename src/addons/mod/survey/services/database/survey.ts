import type { SiteSchema } from '@core/services/sites/schemas';

export const SURVEY_TABLE = 'addon_mod_survey_answers';

/** Answers that wait to be sent: one set for each survey and user. */
export const ADDON_MOD_SURVEY_OFFLINE_SITE_SCHEMA: SiteSchema = {
    name: 'AddonModSurveyOfflineProvider',
    version: 1,
    tables: [
        {
            name: SURVEY_TABLE,
            columns: [
                { name: 'surveyid', type: 'INTEGER' },
                { name: 'name', type: 'TEXT' },
                { name: 'courseid', type: 'INTEGER' },
                { name: 'userid', type: 'INTEGER' },
                { name: 'answers', type: 'TEXT' },
                { name: 'timecreated', type: 'INTEGER' },
            ],
            primaryKeys: ['surveyid', 'userid'],
        },
    ],
};

export type SurveyAnswersRow = {
    surveyid: number;
    name: string;
    courseid: number;
    userid: number;

    /** A list of `SurveyAnswer` in JSON. */
    answers: string;
    timecreated: number;
};
