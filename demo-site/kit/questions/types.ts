import type { QuestionType } from './question';
import { description, type Description } from './types/description';
import { essay, type Essay } from './types/essay';
import { multichoice, type MultiChoice } from './types/multichoice';
import { shortanswer, type ShortAnswer } from './types/shortanswer';
import { truefalse, type TrueFalse } from './types/truefalse';

export type Question = Description | Essay | MultiChoice | ShortAnswer | TrueFalse;

export const QUESTION_TYPES: { [T in Question['type']]: QuestionType<Extract<Question, { type: T }>> } = {
    description,
    essay,
    multichoice,
    shortanswer,
    truefalse,
};
