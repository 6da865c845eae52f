/*
 * Registers the simple calculated handler with the question delegate at app start, under its own
 * type, so that both calculated types find a handler.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { CoreQuestionDelegate } from '@core/features/question/services/question-delegate';
import { onAppStart } from '@core/utils/feature';
import { AddonQtypeCalculatedSimpleHandler } from './services/handlers/calculatedsimple';

export const AddonQtypeCalculatedSimpleModule = makeEnvironmentProviders([
    onAppStart(() => void CoreQuestionDelegate.registerHandler(AddonQtypeCalculatedSimpleHandler.instance)),
]);
