/*
 * Handles questions whose answers come with a degree of certainty. The state of a question is
 * worked out by the deferred feedback handler, so both behaviours stay alike there. What is added
 * is a component for the certainty, given only for questions that have such choices.
 */
import { Injectable, type Type } from '@angular/core';
import { AddonQbehaviourDeferredFeedbackHandler } from '@addons/qbehaviour/deferredfeedback/services/handlers/deferredfeedback';
import type { QuestionBehaviourHandler } from '@core/features/question/services/behaviour-delegate';
import { CoreQuestionHelper } from '@core/features/question/services/question-helper';
import type { AttemptQuestion, QuestionStateInfo } from '@core/features/question/services/types';
import { makeSingleton } from '@core/singletons/singletons';
import { QUESTION_BEHAVIOURS } from '@core/site-protocol/question';

/** Answers are judged when the attempt is over, also by how certain the learner was of them. */
@Injectable({ providedIn: 'root' })
export class AddonQbehaviourDeferredCBMHandlerService implements QuestionBehaviourHandler {
    readonly name = 'AddonQbehaviourDeferredCBM';
    readonly type = QUESTION_BEHAVIOURS.DEFERRED_CBM;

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
        return AddonQbehaviourDeferredFeedbackHandler.determineNewState(
            component,
            attemptId,
            question,
            componentId,
            siteId,
        );
    }

    async handleQuestion(question: AttemptQuestion): Promise<Type<unknown>[] | undefined> {
        // The call does more than test: it takes the choices from the question. Without any there
        // is nothing to show, and undefined is returned instead of a component.
        if (!CoreQuestionHelper.extractQbehaviourCBM(question)) {
            return undefined;
        }

        // Imported here, the component is loaded with the first question that needs it and not at
        // app start.
        const { AddonQbehaviourDeferredCBMComponent } = await import('../../component/deferredcbm');

        return [AddonQbehaviourDeferredCBMComponent];
    }
}

export const AddonQbehaviourDeferredCBMHandler = makeSingleton(AddonQbehaviourDeferredCBMHandlerService);
