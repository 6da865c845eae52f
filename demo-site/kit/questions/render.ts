/*
 * Writes the HTML of one question from its slot and the scene it is shown in. What the type needs
 * is gathered into a view; the type then writes the text with its fields, the behaviour its
 * controls, and the info box and feedback go around them. Feedback depends both on the review
 * options and on whether the answer on display was judged. A draft is shown in place of the last
 * step's answer, so an answer that was checked but left open no longer counts as judged once a
 * draft exists.
 */
import { QUIZ_MARK_LEVELS } from '../../../src/core/site-protocol/quiz';
import type { Call } from '../call';
import { AnswerFiles } from './answer-files';
import { BEHAVIOURS } from './behaviours';
import { renderButton } from './behaviours/immediate';
import { renderTryAgain } from './behaviours/interactive';
import { getCorrectness } from './marks';
import type { QuestionState, QuestionView } from './question';
import { getLastStep, getMark, getMaxMark, getOpenState, getRightness, getType, isFinished, type Slot } from './slot';
import { getPrefix, getRedoName, getSequenceCheck } from './usage';

/** What the learner may see of a question that was judged. */
export interface ReviewOptions {
    correctness: boolean;
    /** One of `QUIZ_MARK_LEVELS`. */
    marks: number;
    specificfeedback: boolean;
    generalfeedback: boolean;
    rightanswer: boolean;
}

export interface Scene {
    call: Call;
    moduleId: number;
    usage: number;
    /** The address of the files in the teacher's texts, such as "2017001/mod_quiz/questiontext/0". */
    textArea: string;
    options: ReviewOptions;
    /** Decimals of marks. */
    decimals: number;
    /** Nothing can be answered any more. */
    isReview: boolean;
    /** "3", or "i" for what isn't a question. */
    number: string;
    isBlocked: boolean;
    canRedo: boolean;
}

/** A question as the site's pages show it. */
export function renderQuestion(slot: Slot, scene: Scene): string {
    const { usage, number, options, call } = scene;
    const type = getType(slot);
    const step = getLastStep(slot);
    const prefix = getPrefix(usage, slot);
    const files = new AnswerFiles(call, scene.moduleId, usage, slot.slot);
    // A waiting answer is locked too, until the learner asks to try again.
    const isReadOnly = scene.isReview || isFinished(slot) || !!step.isWaiting;
    const html = (text: string): string => call.html(text, scene.textArea);
    // A draft has no step of its own, so the last step alone would lose it from the page.
    const given = slot.draft ?? step.response;
    // Only types with file areas get the answer's text rewritten, in one way for reading and in
    // another for a form that can be changed. The behaviour's controls below get the answer as it
    // was given.
    const view: QuestionView = {
        prefix,
        id: `question-${usage}-${slot.slot}`,
        response: {
            ...given,
            ...(given.answer &&
                type.fileAreas && {
                    answer: isReadOnly ? files.showText(given.answer) : files.prepareText(given.answer),
                }),
        },
        isReadOnly,
        isOld: !!call.site.settings.hasOldQuestions,
        showsCorrectness: options.correctness && isJudged(slot),
        html,
        getDraftId: area => files.createDraft(area),
        listFiles: area => files.list(area),
    };

    // Returns before the type and the behaviour write anything, so neither the question's text nor
    // its fields reach the page. The sequence check is still sent along.
    if (scene.isBlocked) {
        return `<div id="${view.id}" class="que ${slot.question.type} blocked"><div class="info"></div><div class="content">
<div class="formulation"><input type="hidden" name="${prefix}:sequencecheck" value="${getSequenceCheck(slot)}">
<div class="qtext"><p>This question cannot be attempted until the previous question has been completed.</p></div></div></div></div>`;
    }

    // A review takes no more input, so it gets no controls. For a behaviour that brings none, the
    // empty text leaves out their whole block.
    const controls = scene.isReview ? '' : (BEHAVIOURS[slot.behaviour].render?.(slot, prefix, given) ?? '');
    const heading = number === 'i' ? 'Information' : `Question <span class="qno">${number}</span>`;

    return `<div id="${view.id}" class="que ${slot.question.type} ${slot.behaviour} ${getStateClass(slot)}">
<div class="info"><h3 class="no">${heading}</h3>${renderInfo(slot, scene, prefix)}</div>
<div class="content"><div class="formulation clearfix"><h4 class="accesshide">Question text</h4>
<input type="hidden" name="${prefix}:sequencecheck" value="${getSequenceCheck(slot)}">
${type.render(slot.question, view)}
${step.state === 'invalid' ? '<div class="validationerror">Please complete your answer.</div>' : ''}
${controls && `<div class="im-controls">${controls}</div>`}</div>
${renderOutcome(slot, scene, view)}${step.comment ? `<div class="comment clearfix"><h4 class="accesshide">Comments</h4>Comment: ${html(step.comment)}</div>` : ''}</div></div>
${type.scripts?.(slot.question, view) ?? ''}`;
}

/** Whether the answer that is shown has been looked at. */
const isJudged = (slot: Slot): boolean =>
    isFinished(slot) || !!getLastStep(slot).isWaiting || (!!getLastStep(slot).isChecked && !slot.draft);

function renderInfo(slot: Slot, { options, decimals, canRedo }: Scene, prefix: string): string {
    const max = getMaxMark(slot).toFixed(decimals);
    const mark = getMark(slot);
    // With two decimals, a fraction of 0.75 and a highest mark of 1 give "Mark 0.75 out of 1.00".
    // Without a mark to show, an open question tells only its highest mark; once finished with its
    // mark hidden, the text is empty.
    const grade =
        options.marks >= QUIZ_MARK_LEVELS.MARK_AND_MAX && mark !== null
            ? `Mark ${mark.toFixed(decimals)} out of ${max}`
            : isFinished(slot) && options.marks < QUIZ_MARK_LEVELS.MARK_AND_MAX
              ? ''
              : `Marked out of ${max}`;

    // The hidden field comes before the checkbox of the same name: an unticked box sends nothing,
    // and the 0 then says that the flag is off. A highest mark of 0, as descriptions have, leaves
    // the grade out.
    return `<div class="state">${getStatus(slot, options)}</div>
${getMaxMark(slot) && options.marks ? `<div class="grade">${grade}</div>` : ''}
<div class="questionflag editable"><input type="hidden" name="${prefix}:flagged" value="0">
<input type="checkbox" id="${prefix}:flaggedcheckbox" name="${prefix}:flagged" value="1">
<label for="${prefix}:flaggedcheckbox">Flag question</label></div>
${canRedo && isFinished(slot) && slot.question.type !== 'description' ? renderButton(getRedoName(slot), 'Try another question like this one') : ''}`;
}

function renderOutcome(slot: Slot, { options }: Scene, view: QuestionView): string {
    const { question } = slot;
    const { feedback, rightAnswer } = getType(slot);
    const { response, isWaiting, tries = 0, state, comment } = getLastStep(slot);

    // The state "finished" counts as judged but has nothing right or wrong to tell, so it gets no
    // feedback box.
    if (!isJudged(slot) || state === 'finished') {
        return '';
    }

    const rightness = getRightness(slot);
    const isOver = isFinished(slot);
    // Parts that don't apply are false or empty and get filtered out, so that no empty box is
    // left. A teacher's comment replaces the label of right or wrong. After the first check tries
    // is 1, which picks hints[0]. General feedback and the right answer wait for the end, as they
    // could give the solution away while a try is left.
    const parts = [
        options.correctness &&
            rightness !== undefined &&
            !comment &&
            `<div class="correctness">${getCorrectness(rightness).label}</div>`,
        options.specificfeedback && feedback && wrap('specificfeedback', view.html(feedback(question, response))),
        options.specificfeedback && isWaiting && wrap('hint', view.html(question.hints?.[tries - 1] ?? '')),
        isWaiting && renderTryAgain(view.prefix),
        options.generalfeedback && isOver && wrap('generalfeedback', view.html(question.generalfeedback ?? '')),
        options.rightanswer && isOver && rightAnswer && wrap('rightanswer', view.html(rightAnswer(question))),
    ].filter(Boolean);

    return parts.length
        ? `<div class="outcome clearfix"><h4 class="accesshide">Feedback</h4><div class="feedback">${parts.join('')}</div></div>`
        : '';
}

const wrap = (name: string, html: string): string => html && `<div class="${name}">${html}</div>`;

/**
 * States that begin with "mangr" read as "Complete", so they don't tell right from wrong. The
 * record's type makes a state without a text an error.
 */
const STATUS: Record<QuestionState, string> = {
    todo: 'Not yet answered',
    complete: 'Answer saved',
    invalid: 'Incomplete answer',
    finished: '',
    gaveup: 'Not answered',
    needsgrading: 'Complete',
    gradedwrong: 'Incorrect',
    gradedpartial: 'Partially correct',
    gradedright: 'Correct',
    mangaveup: 'Not answered',
    mangrwrong: 'Complete',
    mangrpartial: 'Complete',
    mangrright: 'Complete',
};

/** The state in words. Where right and wrong are hidden, both are only complete. */
export function getStatus(slot: Slot, { correctness }: ReviewOptions): string {
    const { state, tries = 0, isWaiting } = getLastStep(slot);
    const { type, hints = [] } = slot.question;

    if (type === 'description') {
        return '';
    }
    if (isFinished(slot)) {
        return state.startsWith('graded') && !correctness ? 'Complete' : STATUS[state];
    }
    // The last step knows nothing of the draft, so the draft's own fields decide whether it is
    // complete, incomplete or empty.
    if (slot.draft) {
        return STATUS[getOpenState(slot, slot.draft)];
    }
    // One hint and no check yet give 1 + 1 - 0 = 2 tries; after a wrong check, 1 is left. The
    // beginning of the name covers "interactivecountback" as well.
    if (slot.behaviour.startsWith('interactive') && !isWaiting && state !== 'invalid') {
        return `Tries remaining: ${hints.length + 1 - tries}`;
    }

    // An open question that was checked before tells how right its last answer was, not that it is
    // unanswered.
    return state === 'todo' && tries ? getCorrectness(getRightness(slot) ?? 0).label : STATUS[state];
}

/** What the question's element says of its state. */
function getStateClass(slot: Slot): string {
    const { state } = getLastStep(slot);
    // Stays undefined before the answer is judged and where nobody knows how right it is; the
    // class then follows from the state.
    const rightness = isJudged(slot) ? getRightness(slot) : undefined;

    if (rightness !== undefined) {
        return getCorrectness(rightness).name;
    }

    return state === 'complete' ? 'answersaved' : isFinished(slot) ? 'notanswered' : 'notyetanswered';
}
