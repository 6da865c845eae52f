/*
 * Makes the adaptive behaviour without penalty known to the delegate at app start, where the
 * callback first asks for the handler's instance.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { CoreQuestionBehaviourDelegate } from '@core/features/question/services/behaviour-delegate';
import { onAppStart } from '@core/utils/feature';
import { AddonQbehaviourAdaptiveNoPenaltyHandler } from './services/handlers/adaptivenopenalty';

export const AddonQbehaviourAdaptiveNoPenaltyModule = makeEnvironmentProviders([
    onAppStart(() => CoreQuestionBehaviourDelegate.registerHandler(AddonQbehaviourAdaptiveNoPenaltyHandler.instance)),
]);
