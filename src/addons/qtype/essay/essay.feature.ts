/*
 * Registers the essay handler with the question delegate when the app starts, through an
 * environment provider that the app has to include.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { CoreQuestionDelegate } from '@core/features/question/services/question-delegate';
import { onAppStart } from '@core/utils/feature';
import { AddonQtypeEssayHandler } from './services/handlers/essay';

export const AddonQtypeEssayModule = makeEnvironmentProviders([
    onAppStart(() => void CoreQuestionDelegate.registerHandler(AddonQtypeEssayHandler.instance)),
]);
