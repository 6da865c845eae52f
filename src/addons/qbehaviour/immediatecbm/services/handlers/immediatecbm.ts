/*
 * Prepares a question in two steps: the behaviour's buttons are extracted here, and the rest,
 * including the choice of components to show, is left to the handler for deferred CBM. Both steps
 * work on the same question object, and the class keeps no state between calls.
 */
import { Injectable, type Type } from '@angular/core';
import { AddonQbehaviourDeferredCBMHandler } from '@addons/qbehaviour/deferredcbm/services/handlers/deferredcbm';
import type { QuestionBehaviourHandler } from '@core/features/question/services/behaviour-delegate';
import { CoreQuestionHelper } from '@core/features/question/services/question-helper';
import type { AttemptQuestion } from '@core/features/question/services/types';
import { makeSingleton } from '@core/singletons/singletons';
import { QUESTION_BEHAVIOURS } from '@core/site-protocol/question';

/** The answer can be checked once, during the attempt, and its mark depends on how certain the learner was of it. */
@Injectable({ providedIn: 'root' })
export class AddonQbehaviourImmediateCBMHandlerService implements QuestionBehaviourHandler {
    readonly name = 'AddonQbehaviourImmediateCBM';
    readonly type = QUESTION_BEHAVIOURS.IMMEDIATE_CBM;

    async isEnabled(): Promise<boolean> {
        return true;
    }

    async handleQuestion(question: AttemptQuestion): Promise<Type<unknown>[] | undefined> {
        // The buttons are extracted before the question is handed on, so it has been through this
        // step by the time the components for it are chosen.
        CoreQuestionHelper.extractQbehaviourButtons(question);

        return AddonQbehaviourDeferredCBMHandler.handleQuestion(question);
    }
}

export const AddonQbehaviourImmediateCBMHandler = makeSingleton(AddonQbehaviourImmediateCBMHandlerService);
