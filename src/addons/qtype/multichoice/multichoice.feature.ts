/*
 * Registers the handler for multiple-choice questions at app start, from when on the question
 * delegate can use it for that type.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { CoreQuestionDelegate } from '@core/features/question/services/question-delegate';
import { onAppStart } from '@core/utils/feature';
import { AddonQtypeMultichoiceHandler } from './services/handlers/multichoice';

export const AddonQtypeMultichoiceModule = makeEnvironmentProviders([
    onAppStart(() => void CoreQuestionDelegate.registerHandler(AddonQtypeMultichoiceHandler.instance)),
]);
