/*
 * Makes questions with several embedded ones known to the question delegate, by registering their
 * handler once the app starts.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { CoreQuestionDelegate } from '@core/features/question/services/question-delegate';
import { onAppStart } from '@core/utils/feature';
import { AddonQtypeMultiAnswerHandler } from './services/handlers/multianswer';

export const AddonQtypeMultiAnswerModule = makeEnvironmentProviders([
    onAppStart(() => void CoreQuestionDelegate.registerHandler(AddonQtypeMultiAnswerHandler.instance)),
]);
