/*
 * Supplies only the name and the behaviour type under which the delegate knows this handler. How
 * the question is processed comes from the base class for behaviours with buttons, so a change
 * there also reaches the interactive handlers.
 */
import { Injectable } from '@angular/core';
import { CoreQuestionButtonBehaviourHandler } from '@core/features/question/classes/button-behaviour-handler';
import { makeSingleton } from '@core/singletons/singletons';
import { QUESTION_BEHAVIOURS } from '@core/site-protocol/question';

/** The answer can be checked once, during the attempt. */
@Injectable({ providedIn: 'root' })
export class AddonQbehaviourImmediateFeedbackHandlerService extends CoreQuestionButtonBehaviourHandler {
    readonly name = 'AddonQbehaviourImmediateFeedback';
    readonly type = QUESTION_BEHAVIOURS.IMMEDIATE_FEEDBACK;
}

export const AddonQbehaviourImmediateFeedbackHandler = makeSingleton(AddonQbehaviourImmediateFeedbackHandlerService);
