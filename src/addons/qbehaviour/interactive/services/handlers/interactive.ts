/*
 * Identifies the interactive behaviour to the delegate and inherits all its processing from the
 * base class for behaviours with buttons. Tries and hints aren't counted or chosen here; the class
 * holds nothing but its two constants.
 */
import { Injectable } from '@angular/core';
import { CoreQuestionButtonBehaviourHandler } from '@core/features/question/classes/button-behaviour-handler';
import { makeSingleton } from '@core/singletons/singletons';
import { QUESTION_BEHAVIOURS } from '@core/site-protocol/question';

/** After a wrong answer there is a hint, and another try. */
@Injectable({ providedIn: 'root' })
export class AddonQbehaviourInteractiveHandlerService extends CoreQuestionButtonBehaviourHandler {
    readonly name = 'AddonQbehaviourInteractive';
    readonly type = QUESTION_BEHAVIOURS.INTERACTIVE;
}

export const AddonQbehaviourInteractiveHandler = makeSingleton(AddonQbehaviourInteractiveHandlerService);
