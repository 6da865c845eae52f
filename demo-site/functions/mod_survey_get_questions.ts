/*
 * Lists the questions of a survey, after its module has been looked up for the caller. Questions
 * go out as listQuestions gives them, apart from their texts: text and intro pass through
 * call.html, and shorttext is replaced.
 */
import { listQuestions, surveys } from '../content/activities/survey';
import { getModuleFor } from '../kit/access';
import { getModuleId } from '../kit/activities';
import { defineFunction } from '../kit/function';
import { int, list, text, warnings } from '../kit/types';

export default defineFunction({
    parameters: { surveyid: int() },
    answer: {
        questions: list({
            id: int(),
            text: text(),
            shorttext: text(),
            multi: text(),
            intro: text(),
            type: int(),
            options: text(),
            parent: int(),
        }),
        warnings: warnings(),
    },
    run({ surveyid }, call) {
        getModuleFor(call.site, call.user, getModuleId('survey', surveyid));

        // The spread has to come first in each question, or the raw texts would override the
        // prepared ones.
        return {
            questions: listQuestions(call.site.rows(surveys).get(surveyid)).map(question => ({
                ...question,
                text: call.html(question.text),
                shorttext: '',
                intro: call.html(question.intro),
            })),
            warnings: [],
        };
    },
});
