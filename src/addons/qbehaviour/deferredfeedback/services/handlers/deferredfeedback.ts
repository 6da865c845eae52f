import { Injectable } from '@angular/core';
import type { QuestionBehaviourHandler } from '@core/features/question/services/behaviour-delegate';
import { CoreQuestion } from '@core/features/question/services/question';
import { CoreQuestionDelegate } from '@core/features/question/services/question-delegate';
import { CANNOT_DETERMINE_STATE } from '@core/features/question/services/states';
import type { AttemptQuestion, QuestionStateInfo } from '@core/features/question/services/types';
import { makeSingleton } from '@core/singletons/singletons';
import { QUESTION_BEHAVIOURS, QUESTION_STATES } from '@core/site-protocol/question';

/** States that an answer can still change. */
const OPEN_STATES: readonly string[] = [
    QUESTION_STATES.TODO,
    QUESTION_STATES.INVALID,
    QUESTION_STATES.COMPLETE,
    CANNOT_DETERMINE_STATE,
];

/** Answers are judged when the attempt is over. */
@Injectable({ providedIn: 'root' })
export class AddonQbehaviourDeferredFeedbackHandlerService implements QuestionBehaviourHandler {
    readonly name: string = 'AddonQbehaviourDeferredFeedback';
    readonly type: string = QUESTION_BEHAVIOURS.DEFERRED_FEEDBACK;

    async isEnabled(): Promise<boolean> {
        return true;
    }

    async determineNewState(
        component: string,
        attemptId: number,
        question: AttemptQuestion,
        componentId: string | number,
        siteId?: string,
    ): Promise<QuestionStateInfo> {
        const state = question.state || QUESTION_STATES.TODO;
        const rows = await CoreQuestion.getQuestionAnswers(component, attemptId, question.slot, false, siteId);
        if (!rows.length || !OPEN_STATES.includes(state)) {
            return CoreQuestion.getState(state);
        }

        const answers = CoreQuestion.convertAnswersArrayToObject(rows, true);

        return CoreQuestion.getState(judge(question, answers, component, componentId));
    }
}

export const AddonQbehaviourDeferredFeedbackHandler = makeSingleton(AddonQbehaviourDeferredFeedbackHandlerService);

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
        return CANNOT_DETERMINE_STATE;
    }

    return gradable ? QUESTION_STATES.INVALID : QUESTION_STATES.TODO;
}
