/*
 * Takes the caller's answers to a survey, which can be given once. The checks all come before the
 * row is added, so a refused submission stores nothing and can be sent again.
 */
import { getSurveyAnswerName, SURVEY_FREE_TEXT } from '../../src/core/site-protocol/survey';
import { listQuestions, surveyAnswers, surveys } from '../content/activities/survey';
import { getModuleFor } from '../kit/access';
import { getModuleId } from '../kit/activities';
import { now } from '../kit/clock';
import { invalidParameter, refusal } from '../kit/errors';
import { defineFunction } from '../kit/function';
import { bool, int, list, text, warnings } from '../kit/types';

export default defineFunction({
    parameters: { surveyid: int(), answers: list({ key: text(), value: text() }) },
    answer: { status: bool(), warnings: warnings() },
    run({ surveyid, answers }, { site, user }) {
        getModuleFor(site, user, getModuleId('survey', surveyid));

        const rows = site.rows(surveyAnswers);
        if (rows.first({ survey: surveyid, user: user.id })) {
            throw refusal('alreadysubmitted', 'You have answered this survey already.');
        }

        // If a key is sent twice, its last value counts.
        const given = Object.fromEntries(answers.map(({ key, value }) => [key, value]));
        // Nothing is asked for questions with multi set.
        const questions = listQuestions(site.rows(surveys).get(surveyid)).filter(({ multi }) => !multi);

        for (const { id, parent, type } of questions) {
            const answer = given[getSurveyAnswerName(id)];

            if (answer === undefined) {
                throw invalidParameter(`The answer to the question ${id} is missing.`);
            }
            // A question that has a parent and isn't free text needs a number above 0, so 0, -1
            // and words are refused. For the others it is enough that the answer was sent,
            // whatever its value.
            if (parent && type !== SURVEY_FREE_TEXT && !(Number(answer) > 0)) {
                throw refusal('missinganswer', 'Please answer all questions.');
            }
        }
        rows.add({ survey: surveyid, user: user.id, answers: given, time: now() });

        return { status: true, warnings: [] };
    },
});
