import { Injectable } from '@angular/core';
import { CoreQuestionButtonBehaviourHandler } from '@core/features/question/classes/button-behaviour-handler';
import { makeSingleton } from '@core/singletons/singletons';
import { QUESTION_BEHAVIOURS } from '@core/site-protocol/question';

/** The answer can be checked as often as one likes. Each wrong try costs a part of the mark. */
@Injectable({ providedIn: 'root' })
export class AddonQbehaviourAdaptiveHandlerService extends CoreQuestionButtonBehaviourHandler {
    readonly name = 'AddonQbehaviourAdaptive';
    readonly type = QUESTION_BEHAVIOURS.ADAPTIVE;
}

export const AddonQbehaviourAdaptiveHandler = makeSingleton(AddonQbehaviourAdaptiveHandlerService);
