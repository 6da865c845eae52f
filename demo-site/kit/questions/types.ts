/*
 * Joins the single types into one union of questions and one table that finds a type's code by its
 * name. Slots look their type up here, so a new type has to be added to both.
 */
import type { QuestionType } from './question';
import { calculated, calculatedmulti, type Calculated, type CalculatedMulti } from './types/calculated';
import { ddimageortext, type DragOntoImage } from './types/ddimageortext';
import { ddmarker, type DragMarkers } from './types/ddmarker';
import { ddwtos, type DragWords } from './types/ddwtos';
import { description, type Description } from './types/description';
import { essay, type Essay } from './types/essay';
import { gapselect, type GapSelect } from './types/gapselect';
import { match, type Match } from './types/match';
import { multianswer, type EmbeddedAnswers } from './types/multianswer';
import { multichoice, type MultiChoice } from './types/multichoice';
import { numerical, type Numerical } from './types/numerical';
import { shortanswer, type ShortAnswer } from './types/shortanswer';
import { slider, type Slider } from './types/slider';
import { truefalse, type TrueFalse } from './types/truefalse';

/**
 * The field "type" tells the members apart, and its values are the keys that the table below must
 * have.
 */
export type Question =
    | Calculated
    | CalculatedMulti
    | Description
    | DragMarkers
    | DragOntoImage
    | DragWords
    | EmbeddedAnswers
    | Essay
    | GapSelect
    | Match
    | MultiChoice
    | Numerical
    | ShortAnswer
    | Slider
    | TrueFalse;

/** Some types share their records. */
type QuestionOf<T, Q = Question> = Q extends { type: infer Name } ? (T extends Name ? Q : never) : never;

/**
 * A missing name is a compile error. Names that share a record share its code as well: for
 * "calculatedsimple" the matching record is Calculated, whose type allows both names, so one
 * object serves both.
 */
export const QUESTION_TYPES: { [T in Question['type']]: QuestionType<QuestionOf<T>> } = {
    calculated: calculated,
    calculatedmulti,
    calculatedsimple: calculated,
    ddimageortext,
    ddmarker,
    ddwtos,
    description,
    essay,
    gapselect,
    match: match,
    multianswer,
    multichoice,
    numerical,
    randomsamatch: match,
    shortanswer,
    slider,
    truefalse,
};
