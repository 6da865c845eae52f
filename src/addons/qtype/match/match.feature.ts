/*
 * Hands the handler for matching questions to the question delegate at app start. The instance is
 * read inside the callback, not while the module loads.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { CoreQuestionDelegate } from '@core/features/question/services/question-delegate';
import { onAppStart } from '@core/utils/feature';
import { AddonQtypeMatchHandler } from './services/handlers/match';

export const AddonQtypeMatchModule = makeEnvironmentProviders([
    onAppStart(() => void CoreQuestionDelegate.registerHandler(AddonQtypeMatchHandler.instance)),
]);
