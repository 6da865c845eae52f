/** Under which the survey's answers, files and views are kept. */
export const SURVEY_COMPONENT = 'zqaModSurvey';
