/*
 * Registers the handler for numerical questions with the question delegate as the app starts,
 * separately from the calculated type it builds on.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { CoreQuestionDelegate } from '@core/features/question/services/question-delegate';
import { onAppStart } from '@core/utils/feature';
import { AddonQtypeNumericalHandler } from './services/handlers/numerical';

export const AddonQtypeNumericalModule = makeEnvironmentProviders([
    onAppStart(() => void CoreQuestionDelegate.registerHandler(AddonQtypeNumericalHandler.instance)),
]);
