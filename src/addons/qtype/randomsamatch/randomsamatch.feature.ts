/*
 * Registers the handler for random short-answer matching at app start. It needs its own
 * registration, although its behaviour comes from plain matching.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { CoreQuestionDelegate } from '@core/features/question/services/question-delegate';
import { onAppStart } from '@core/utils/feature';
import { AddonQtypeRandomSaMatchHandler } from './services/handlers/randomsamatch';

export const AddonQtypeRandomSaMatchModule = makeEnvironmentProviders([
    onAppStart(() => void CoreQuestionDelegate.registerHandler(AddonQtypeRandomSaMatchHandler.instance)),
]);
