/*
 * Hands the handler for deferred feedback with certainty to the question behaviour delegate, in a
 * callback that runs at app start.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { CoreQuestionBehaviourDelegate } from '@core/features/question/services/behaviour-delegate';
import { onAppStart } from '@core/utils/feature';
import { AddonQbehaviourDeferredCBMHandler } from './services/handlers/deferredcbm';

export const AddonQbehaviourDeferredCBMModule = makeEnvironmentProviders([
    onAppStart(() => CoreQuestionBehaviourDelegate.registerHandler(AddonQbehaviourDeferredCBMHandler.instance)),
]);
