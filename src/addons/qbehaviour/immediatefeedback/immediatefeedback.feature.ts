/*
 * Adds the immediate feedback handler to the behaviour delegate at app start; the arrow function
 * puts off reading the singleton's instance until that moment.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { CoreQuestionBehaviourDelegate } from '@core/features/question/services/behaviour-delegate';
import { onAppStart } from '@core/utils/feature';
import { AddonQbehaviourImmediateFeedbackHandler } from './services/handlers/immediatefeedback';

export const AddonQbehaviourImmediateFeedbackModule = makeEnvironmentProviders([
    onAppStart(() => CoreQuestionBehaviourDelegate.registerHandler(AddonQbehaviourImmediateFeedbackHandler.instance)),
]);
