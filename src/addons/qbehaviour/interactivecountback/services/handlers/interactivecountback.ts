/*
 * Gives the countback variant its own name and type on top of the shared base class for behaviours
 * with buttons. It doesn't extend the interactive handler, so anything added to that one has to be
 * added here too.
 */
import { Injectable } from '@angular/core';
import { CoreQuestionButtonBehaviourHandler } from '@core/features/question/classes/button-behaviour-handler';
import { makeSingleton } from '@core/singletons/singletons';
import { QUESTION_BEHAVIOURS } from '@core/site-protocol/question';

/** Like "interactive"; what was right from an early try on costs less. */
@Injectable({ providedIn: 'root' })
export class AddonQbehaviourInteractiveCountbackHandlerService extends CoreQuestionButtonBehaviourHandler {
    readonly name = 'AddonQbehaviourInteractiveCountback';
    readonly type = QUESTION_BEHAVIOURS.INTERACTIVE_COUNTBACK;
}

export const AddonQbehaviourInteractiveCountbackHandler = makeSingleton(
    AddonQbehaviourInteractiveCountbackHandlerService,
);
