import { type Activity, defineActivityType } from '../../kit/activities';
import { defineTable } from '../../kit/table';

export interface Survey extends Activity {
    questions: SurveyQuestion[];
}

/** A question with options of its own, one with statements that share them, or one that is answered in words. */
export interface SurveyQuestion {
    text: string;

    /** How the statements begin. */
    intro?: string;
    options?: string[];
    statements?: string[];
}

/** What somebody has answered, by question. */
export const surveyAnswers = defineTable<{
    id: number;
    survey: number;
    user: number;
    answers: Record<string, string>;
    time: number;
}>('survey_answers');

export const surveys = defineActivityType<Survey>('survey', {
    plural: 'Surveys',
    completionRule: (_rule, survey, user, site) => ({
        done: !!site.rows(surveyAnswers).first({ survey: survey.id, user: user.id }),
        description: 'Answer the survey',
    }),
    updates: ({ id }, user, since, site) => {
        const answers = site.rows(surveyAnswers).first({ survey: id, user: user.id });

        return answers && answers.time > since ? [{ name: 'answers', itemids: [answers.id] }] : [];
    },
});

/** The questions and their statements, one after the other. */
export function listQuestions(survey: Survey) {
    return survey.questions.flatMap(({ text, intro = '', options = [], statements = [] }, index) => {
        const id = survey.id * 1000 + (index + 1) * 50;
        const ids = statements.map((_, position) => id + position + 1);
        const type = Number(options.length > 0);

        return [
            { id, text, intro, multi: ids.join(), type, options: options.join(), parent: 0 },
            ...statements.map((statement, position) => ({
                ...{ id: ids[position], text: statement, intro: '', multi: '', type, options: '', parent: id },
            })),
        ];
    });
}
