/*
 * Registers the adaptive handler with the question behaviour delegate when the app starts; its
 * instance is asked for only then, inside the callback.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { CoreQuestionBehaviourDelegate } from '@core/features/question/services/behaviour-delegate';
import { onAppStart } from '@core/utils/feature';
import { AddonQbehaviourAdaptiveHandler } from './services/handlers/adaptive';

export const AddonQbehaviourAdaptiveModule = makeEnvironmentProviders([
    onAppStart(() => CoreQuestionBehaviourDelegate.registerHandler(AddonQbehaviourAdaptiveHandler.instance)),
]);
