/**
 * How the site writes questions. Its web services send each one as HTML with the fields of the answer:
 *
 *     <div id="question-7-2" class="que shortanswer deferredfeedback notyetanswered">
 *         <div class="info">number, state, mark, flag</div>
 *         <div class="content">
 *             <div class="formulation">
 *                 <input type="hidden" name="q7:2_:sequencecheck" value="1">
 *                 <div class="qtext">the question</div>
 *                 <div class="ablock"><input type="text" name="q7:2_answer" id="q7:2_answer" value=""></div>
 *                 <div class="im-controls">what the behaviour adds: buttons, choices of certainty</div>
 *             </div>
 *             <div class="outcome"><div class="feedback"><div class="specificfeedback">…</div></div></div>
 *         </div>
 *     </div>
 *
 * 7 is the usage id of the attempt, 2 the slot of the question. Readers look for no more than the classes and names below.
 */

/** What an attempt's question has come to. */
export const QUESTION_STATES = {
    /** Nothing that counts has been answered. */
    TODO: 'todo',
    /** There is an answer, and something in it is missing. */
    INVALID: 'invalid',
    COMPLETE: 'complete',
    /** Finished questions. */
    NEEDS_GRADING: 'needsgrading',
    FINISHED: 'finished',
    GAVE_UP: 'gaveup',
    GRADED_WRONG: 'gradedwrong',
    GRADED_PARTIAL: 'gradedpartial',
    GRADED_RIGHT: 'gradedright',
    /** The same, graded by a teacher. */
    MANUALLY_GAVE_UP: 'mangaveup',
    MANUALLY_GRADED_WRONG: 'mangrwrong',
    MANUALLY_GRADED_PARTIAL: 'mangrpartial',
    MANUALLY_GRADED_RIGHT: 'mangrright',
} as const;

/** How a question reacts to answers. */
export const QUESTION_BEHAVIOURS = {
    ADAPTIVE: 'adaptive',
    ADAPTIVE_NO_PENALTY: 'adaptivenopenalty',
    DEFERRED_CBM: 'deferredcbm',
    DEFERRED_FEEDBACK: 'deferredfeedback',
    IMMEDIATE_CBM: 'immediatecbm',
    IMMEDIATE_FEEDBACK: 'immediatefeedback',
    INFORMATION_ITEM: 'informationitem',
    INTERACTIVE: 'interactive',
    INTERACTIVE_COUNTBACK: 'interactivecountback',
    MANUAL_GRADED: 'manualgraded',
} as const;

/** The site's names of the types of questions. */
export const QUESTION_TYPES = {
    CALCULATED: 'calculated',
    CALCULATED_MULTI: 'calculatedmulti',
    CALCULATED_SIMPLE: 'calculatedsimple',
    DD_IMAGE_OR_TEXT: 'ddimageortext',
    DD_MARKER: 'ddmarker',
    DD_WORDS: 'ddwtos',
    DESCRIPTION: 'description',
    ESSAY: 'essay',
    GAP_SELECT: 'gapselect',
    MATCH: 'match',
    MULTI_ANSWER: 'multianswer',
    MULTICHOICE: 'multichoice',
    NUMERICAL: 'numerical',
    RANDOM_SHORT_ANSWER_MATCH: 'randomsamatch',
    SHORT_ANSWER: 'shortanswer',
    TRUE_FALSE: 'truefalse',
    /** Stands for any type until the attempt begins. */
    RANDOM: 'random',
} as const;

/** Names of fields after the question's prefix. Those that begin with ":" or "-" are no answers. */
export const QUESTION_FIELDS = {
    ANSWER: 'answer',
    /** The draft area of the files of an essay. */
    ATTACHMENTS: 'attachments',
    /** Changes with every step of the question. The site refuses answers that come with an old one. */
    SEQUENCE_CHECK: ':sequencecheck',
    FLAGGED: ':flagged',
    CERTAINTY: '-certainty',
    /** A hidden field of descriptions: the learner had them on the screen. */
    SEEN: '-seen',
    /** Buttons that check the answer, or begin the next try. */
    SUBMIT: '-submit',
    TRY_AGAIN: '-tryagain',
} as const;

/** Answers that came with an old sequence check. */
export const QUESTION_OUT_OF_SEQUENCE = 'submissionoutofsequencefriendlymessage';

export interface QuestionFieldName {
    /** "q7:2_". */
    prefix: string;
    usageId: number;
    slot: number;
    /** The field's own name, which may hold underscores too. */
    name: string;
}

/** What the site calls a question's field: "q7:2_answer" for the field "answer" of the second question. */
export function getQuestionFieldName(usageId: number, slot: number, name: string): string {
    return `q${usageId}:${slot}_${name}`;
}

/** Gives nothing for names of other fields. */
export function parseQuestionFieldName(fullName: string): QuestionFieldName | undefined {
    const [, prefix, usageId, slot, name] = /^(q(\d+):(\d+)_)(.*)$/s.exec(fullName) ?? [];

    return prefix ? { prefix, usageId: Number(usageId), slot: Number(slot), name } : undefined;
}
