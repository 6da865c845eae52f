/*
 * Registers the calculated handler with the question delegate at app start; void drops the result
 * of the registration, so the callback returns nothing.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { CoreQuestionDelegate } from '@core/features/question/services/question-delegate';
import { onAppStart } from '@core/utils/feature';
import { AddonQtypeCalculatedHandler } from './services/handlers/calculated';

export const AddonQtypeCalculatedModule = makeEnvironmentProviders([
    onAppStart(() => void CoreQuestionDelegate.registerHandler(AddonQtypeCalculatedHandler.instance)),
]);
