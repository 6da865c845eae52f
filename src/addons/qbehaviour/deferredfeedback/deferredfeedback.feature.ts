/*
 * Adds the handler for deferred feedback to the question behaviour delegate once the app starts,
 * through a provider that the app has to include.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { CoreQuestionBehaviourDelegate } from '@core/features/question/services/behaviour-delegate';
import { onAppStart } from '@core/utils/feature';
import { AddonQbehaviourDeferredFeedbackHandler } from './services/handlers/deferredfeedback';

export const AddonQbehaviourDeferredFeedbackModule = makeEnvironmentProviders([
    onAppStart(() => CoreQuestionBehaviourDelegate.registerHandler(AddonQbehaviourDeferredFeedbackHandler.instance)),
]);
