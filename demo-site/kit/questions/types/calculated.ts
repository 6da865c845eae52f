/*
 * Makes questions whose numbers differ from attempt to attempt. Beginning an attempt picks a set
 * of values, writes them into the text and works out the answer or the options; the other methods
 * then hand the result to the code of numerical or multichoice questions. They need a question
 * that has been begun.
 */
import type { QuestionBase, QuestionType } from '../question';
import { type MultiChoice, multichoice, type Option } from './multichoice';
import {
    describeNumber,
    getNumberFields,
    getUnitSettings,
    gradeNumber,
    isNumberComplete,
    type NumberAnswer,
    renderNumberQuestion,
} from './numerical';

type Values = Record<string, number>;

interface WithValues extends QuestionBase {
    /** The numbers that an attempt may get. They replace their names in braces, such as "{height}". */
    sets: Values[];
}

export interface Calculated extends WithValues, NumberAnswer {
    type: 'calculated' | 'calculatedsimple';
    formula: (values: Values) => number;
    /** What the attempt's numbers give. */
    answer?: number;
}

export interface CalculatedMulti extends WithValues {
    type: 'calculatedmulti';
    choices: (values: Values) => Option[];
    /** What the attempt's numbers give. */
    options?: Option[];
}

function fill<Q extends WithValues>(question: Q, random: () => number): { values: Values; question: Q } {
    // With three sets, a random number of 0.5 gives index 1, the second set. The number has to
    // stay below 1 and the sets can't be empty, or there are no values.
    const values = question.sets[Math.floor(random() * question.sets.length)];
    // With { a: 3 }, "{a}" becomes "3". A name that the set lacks would show as "undefined".
    const text = question.text.replace(/\{(\w+)\}/g, (_, name: string) => String(values[name]));

    return { values, question: { ...question, text } };
}

/**
 * The answer is there only after begin, which the casts below rely on.
 */
type Begun = Calculated & { answer: number };

export const calculated: QuestionType<Calculated> = {
    begin(original, random) {
        const { values, question } = fill(original, random);

        return { ...question, answer: original.formula(values) };
    },
    fields: question => getNumberFields(question as Begun),
    render: (question, view) => renderNumberQuestion(question as Begun, view),
    isComplete: (question, response) => isNumberComplete(question as Begun, response),
    grade: (question, response) => gradeNumber(question as Begun, response),
    rightAnswer: question => describeNumber(question as Begun),
    settings: getUnitSettings,
};

/**
 * The fallback only satisfies the type before begin; afterwards the options are those worked out
 * from the attempt's values.
 */
const asChoice = (question: CalculatedMulti): MultiChoice => ({
    ...question,
    type: 'multichoice',
    options: question.options ?? [],
});

export const calculatedmulti: QuestionType<CalculatedMulti> = {
    begin(original, random) {
        const { values, question } = fill(original, random);

        return { ...question, options: original.choices(values) };
    },
    fields: question => multichoice.fields(asChoice(question)),
    render: (question, view) => multichoice.render(asChoice(question), view),
    isComplete: (question, response) => multichoice.isComplete(asChoice(question), response),
    grade: (question, response) => multichoice.grade(asChoice(question), response),
    rightAnswer: question => multichoice.rightAnswer!(asChoice(question)),
};
