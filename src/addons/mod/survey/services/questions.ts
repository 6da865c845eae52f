import { getPlainName } from '@core/services/utils/text/plain-name';
import { getSurveyAnswerName, SURVEY_FREE_TEXT } from '@core/site-protocol/survey';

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

/** A question as the form shows it. */
export interface SurveyFormQuestion extends SurveyQuestionRecord {
    /** Of the answer. Without one, the question is only the heading of those that belong to it. */
    name?: string;
    required: boolean;

    /** Plain text. */
    optionsArray: string[];
}

/** Each question is followed by those that belong to it, which have its options. */
export function formatQuestions(questions: SurveyQuestionRecord[]): Promise<SurveyFormQuestion[]> {
    const blocks = questions
        .filter(({ parent }) => !parent)
        .map(heading => [heading, ...questions.filter(({ parent }) => parent === heading.id)]);

    return Promise.all(blocks.flatMap(block => block.map(question => formatQuestion(question, block[0].options))));
}

async function formatQuestion(question: SurveyQuestionRecord, options: string): Promise<SurveyFormQuestion> {
    const { id, multi, parent, type } = question;
    const names = (question.options || options || '').split(',').filter(Boolean);

    return {
        ...question,
        name: multi ? undefined : getSurveyAnswerName(id),
        // Words can't be demanded, and questions of their own can be left out.
        required: parent > 0 && type !== SURVEY_FREE_TEXT,
        optionsArray: await Promise.all(names.map(name => getPlainName(name.trim()))),
    };
}
