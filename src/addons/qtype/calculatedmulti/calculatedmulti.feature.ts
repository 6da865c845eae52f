/*
 * Registers the calculated multichoice handler with the question delegate at app start, apart from
 * the multichoice handler whose class it extends.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { CoreQuestionDelegate } from '@core/features/question/services/question-delegate';
import { onAppStart } from '@core/utils/feature';
import { AddonQtypeCalculatedMultiHandler } from './services/handlers/calculatedmulti';

export const AddonQtypeCalculatedMultiModule = makeEnvironmentProviders([
    onAppStart(() => void CoreQuestionDelegate.registerHandler(AddonQtypeCalculatedMultiHandler.instance)),
]);
