/*
 * Gives questions that are judged at the end their state while the attempt goes on. The work is
 * left to `getStateOnDevice`, and the handler for certainty calls this one for the same result.
 */
import { Injectable } from '@angular/core';
import type { QuestionBehaviourHandler } from '@core/features/question/services/behaviour-delegate';
import { getStateOnDevice } from '@core/features/question/services/state-on-device';
import type { AttemptQuestion, QuestionStateInfo } from '@core/features/question/services/types';
import { makeSingleton } from '@core/singletons/singletons';
import { QUESTION_BEHAVIOURS } from '@core/site-protocol/question';

/** Answers are judged when the attempt is over. */
@Injectable({ providedIn: 'root' })
export class AddonQbehaviourDeferredFeedbackHandlerService implements QuestionBehaviourHandler {
    /**
     * Declared as `string`, since a readonly field would otherwise have its literal as type, and a
     * subclass couldn't give another name.
     */
    readonly name: string = 'AddonQbehaviourDeferredFeedback';
    readonly type: string = QUESTION_BEHAVIOURS.DEFERRED_FEEDBACK;

    async isEnabled(): Promise<boolean> {
        return true;
    }

    determineNewState(
        component: string,
        attemptId: number,
        question: AttemptQuestion,
        componentId: string | number,
        siteId?: string,
    ): Promise<QuestionStateInfo> {
        return getStateOnDevice(component, attemptId, question, componentId, siteId);
    }
}

export const AddonQbehaviourDeferredFeedbackHandler = makeSingleton(AddonQbehaviourDeferredFeedbackHandlerService);
