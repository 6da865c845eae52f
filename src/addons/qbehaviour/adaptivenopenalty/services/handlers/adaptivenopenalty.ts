/*
 * Ties the behaviour without penalty to the handling that behaviours with a button share. All
 * logic comes from the base class; this one adds just the name and the type that tell it apart.
 */
import { Injectable } from '@angular/core';
import { CoreQuestionButtonBehaviourHandler } from '@core/features/question/classes/button-behaviour-handler';
import { makeSingleton } from '@core/singletons/singletons';
import { QUESTION_BEHAVIOURS } from '@core/site-protocol/question';

/** The answer can be checked as often as one likes. */
@Injectable({ providedIn: 'root' })
export class AddonQbehaviourAdaptiveNoPenaltyHandlerService extends CoreQuestionButtonBehaviourHandler {
    readonly name = 'AddonQbehaviourAdaptiveNoPenalty';
    readonly type = QUESTION_BEHAVIOURS.ADAPTIVE_NO_PENALTY;
}

export const AddonQbehaviourAdaptiveNoPenaltyHandler = makeSingleton(AddonQbehaviourAdaptiveNoPenaltyHandlerService);
