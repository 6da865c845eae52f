/*
 * Treats a manually graded question just as the deferred feedback handler does, under another name
 * and type. Everything else is inherited, so changes to the deferred feedback handler take effect
 * here as well, unless they are overridden.
 */
import { Injectable } from '@angular/core';
import { AddonQbehaviourDeferredFeedbackHandlerService } from '@addons/qbehaviour/deferredfeedback/services/handlers/deferredfeedback';
import { makeSingleton } from '@core/singletons/singletons';
import { QUESTION_BEHAVIOURS } from '@core/site-protocol/question';

/** Teachers read the answers when the attempt is over. */
@Injectable({ providedIn: 'root' })
export class AddonQbehaviourManualGradedHandlerService extends AddonQbehaviourDeferredFeedbackHandlerService {
    override readonly name = 'AddonQbehaviourManualGraded';
    override readonly type = QUESTION_BEHAVIOURS.MANUAL_GRADED;
}

export const AddonQbehaviourManualGradedHandler = makeSingleton(AddonQbehaviourManualGradedHandlerService);
