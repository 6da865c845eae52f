/*
 * Registers the handler for texts between the questions with the question delegate, from within a
 * callback that is passed to onAppStart.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { CoreQuestionDelegate } from '@core/features/question/services/question-delegate';
import { onAppStart } from '@core/utils/feature';
import { AddonQtypeDescriptionHandler } from './services/handlers/description';

export const AddonQtypeDescriptionModule = makeEnvironmentProviders([
    onAppStart(() => void CoreQuestionDelegate.registerHandler(AddonQtypeDescriptionHandler.instance)),
]);
