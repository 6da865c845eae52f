/*
 * Registers the short-answer handler with the question delegate when the app starts, so that
 * questions of this type find their component and judges.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { CoreQuestionDelegate } from '@core/features/question/services/question-delegate';
import { onAppStart } from '@core/utils/feature';
import { AddonQtypeShortAnswerHandler } from './services/handlers/shortanswer';

export const AddonQtypeShortAnswerModule = makeEnvironmentProviders([
    onAppStart(() => void CoreQuestionDelegate.registerHandler(AddonQtypeShortAnswerHandler.instance)),
]);
