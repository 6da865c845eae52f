import type { QUESTION_BEHAVIOURS, QUESTION_STATES } from '../../../src/core/site-protocol/question';

/** What a teacher writes, whatever the type. The files of the types add the rest. */
export interface QuestionBase {
    /** HTML. Files of the quiz's area "questiontext" are named with the placeholder "@@PLUGINFILE@@". */
    text: string;
    /** The highest mark; 1 unless given. */
    mark?: number;
    /** HTML, shown after the attempt whatever the answer was. */
    generalfeedback?: string;
    /** HTML. Where the learner may try again, each hint allows one more try. */
    hints?: string[];
    /** The part of the mark that a wrong try costs, where tries cost something. */
    penalty?: number;
    /** Can't be answered before the question in front of it. */
    needsPrevious?: boolean;
}

/** The answer to a question: what its fields hold, by their own names. */
export type Response = Record<string, string>;

/** A box, ticked or not. */
export const TICK = /[01]|true|false/;

/** Something chosen from a list, by its number. 0 is nothing. */
export const CHOICE = /\d+/;

/** One type of questions: its fields, how it looks, and what an answer is worth. */
export interface QuestionType<Q extends QuestionBase = QuestionBase> {
    /** The question as one attempt has it: with its options mixed, or its numbers chosen. */
    begin?: (question: Q, random: () => number) => Q;
    /** The fields of the answer, and what each may hold. */
    fields: (question: Q) => Record<string, RegExp>;
    /** The question's text with its fields. */
    render: (question: Q, view: QuestionView) => string;
    isComplete: (question: Q, response: Response) => boolean;
    /** Whether there is enough to give a mark for. The same as complete unless given. */
    isGradable?: (question: Q, response: Response) => boolean;
    /** The part of the mark, 0 to 1. Null: a teacher has to read it. */
    grade: (question: Q, response: Response) => number | null;
    /** HTML that depends on the answer. */
    feedback?: (question: Q, response: Response) => string;
    /** HTML that tells the right answer. */
    rightAnswer?: (question: Q) => string;
    /** What the app may know of the question's settings. */
    settings?: (question: Q) => Record<string, unknown>;
    /** Scripts of the question's page, which tell the app how to set the question up. */
    scripts?: (question: Q, view: QuestionView) => string;
    /** The areas that hold the answer's files. */
    fileAreas?: string[];
    /** How the question behaves, whatever the quiz prefers. */
    behaviour?: BehaviourName;
}

/** A behaviour that a plug-in brings. */
export const SOURCE_BEHAVIOUR = 'deferredsource';

export type BehaviourName = (typeof QUESTION_BEHAVIOURS)[keyof typeof QUESTION_BEHAVIOURS] | typeof SOURCE_BEHAVIOUR;
export type QuestionState = (typeof QUESTION_STATES)[keyof typeof QUESTION_STATES];

/** What a type's HTML is written with. */
export interface QuestionView {
    /** "q12:3_": the attempt's questions, and the place in the attempt. */
    prefix: string;
    /** The id of the question's element: "question-12-3". */
    id: string;
    response: Response;
    isReadOnly: boolean;
    /** Icons and scripts are those of an older site. */
    isOld: boolean;
    /** Right and wrong are marked. */
    showsCorrectness: boolean;
    /** Texts that the teacher wrote, as the call wants them. */
    html: (text: string) => string;
    /** The number of the draft area that holds copies of an answer's files. */
    getDraftId: (area: string) => number;
    /** The files of an answer, as links. */
    listFiles: (area: string) => string;
}
