/** The type of the questions of a survey that are answered in words. The others have options. */
export const SURVEY_FREE_TEXT = 0;

/** The field in which the answer to a question travels. */
export const getSurveyAnswerName = (questionId: number): string => `q${questionId}`;
