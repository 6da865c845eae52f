/*
 * Registers the interactive handler with the behaviour delegate at app start, through a callback
 * that looks up the singleton only when it runs.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { CoreQuestionBehaviourDelegate } from '@core/features/question/services/behaviour-delegate';
import { onAppStart } from '@core/utils/feature';
import { AddonQbehaviourInteractiveHandler } from './services/handlers/interactive';

export const AddonQbehaviourInteractiveModule = makeEnvironmentProviders([
    onAppStart(() => CoreQuestionBehaviourDelegate.registerHandler(AddonQbehaviourInteractiveHandler.instance)),
]);
