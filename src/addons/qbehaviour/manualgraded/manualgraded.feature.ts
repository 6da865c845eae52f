/*
 * Registers the handler for manual grading with the behaviour delegate at app start, reading the
 * singleton's instance only when the callback runs.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { CoreQuestionBehaviourDelegate } from '@core/features/question/services/behaviour-delegate';
import { onAppStart } from '@core/utils/feature';
import { AddonQbehaviourManualGradedHandler } from './services/handlers/manualgraded';

export const AddonQbehaviourManualGradedModule = makeEnvironmentProviders([
    onAppStart(() => CoreQuestionBehaviourDelegate.registerHandler(AddonQbehaviourManualGradedHandler.instance)),
]);
