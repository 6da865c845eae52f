/*
 * Combines the state that the site sent with the answers stored on the device. Without stored
 * answers, or once the state is no longer open, the site's state stands. Otherwise the stored rows
 * become a map without prefixes, the delegate's checks weigh it, and the verdict is looked up as a
 * full state record.
 */
import { QUESTION_STATES } from '@core/site-protocol/question';
import { CoreQuestion } from './question';
import { CoreQuestionDelegate } from './question-delegate';
import { CANNOT_DETERMINE_STATE } from './states';
import type { AttemptQuestion, QuestionStateInfo } from './types';

/** States that an answer can still change. */
const OPEN_STATES: readonly string[] = [
    QUESTION_STATES.TODO,
    QUESTION_STATES.INVALID,
    QUESTION_STATES.COMPLETE,
    CANNOT_DETERMINE_STATE,
];

/** Finds out what a question comes to with its answers on the device, as long as the site hasn't judged them. */
export async function getStateOnDevice(
    component: string,
    attemptId: number,
    question: AttemptQuestion,
    componentId: string | number,
    siteId?: string,
): Promise<QuestionStateInfo> {
    const state = question.state || QUESTION_STATES.TODO;
    const rows = await CoreQuestion.getQuestionAnswers(component, attemptId, question.slot, false, siteId);
    // Either condition is enough: a question graded right keeps that state even if rows are still
    // stored.
    if (!rows.length || !OPEN_STATES.includes(state)) {
        return CoreQuestion.getState(state);
    }

    const answers = CoreQuestion.convertAnswersArrayToObject(rows, true);

    return CoreQuestion.getState(judge(question, answers, component, componentId));
}

/**
 * Above 0 means yes, 0 no, and below 0 that the delegate can't tell. A complete response ends it
 * before gradability is asked. With 0 for both the result is to do; with 0 for complete and 1 for
 * gradable it is invalid.
 */
function judge(
    question: AttemptQuestion,
    answers: Record<string, string>,
    component: string,
    componentId: string | number,
): string {
    const complete = CoreQuestionDelegate.isCompleteResponse(question, answers, component, componentId);
    if (complete > 0) {
        return QUESTION_STATES.COMPLETE;
    }

    const gradable = CoreQuestionDelegate.isGradableResponse(question, answers, component, componentId);
    if (complete < 0 || gradable < 0) {
        // The learner may only have looked at it.
        const given = Object.fromEntries(
            Object.entries(answers).filter(([name, value]) => value && !name.startsWith(':')),
        );
        // Empty values and `:` fields are already gone, but `0` stays, being a non-empty string.
        // What is left is compared with no answer at all.
        const isBlank = CoreQuestionDelegate.isSameResponse(question, {}, given, component, componentId);

        return isBlank ? QUESTION_STATES.TODO : CANNOT_DETERMINE_STATE;
    }

    return gradable ? QUESTION_STATES.INVALID : QUESTION_STATES.TODO;
}
