/*
 * Has the handler for words in gaps registered with the question delegate, through a callback that
 * is passed to onAppStart.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { CoreQuestionDelegate } from '@core/features/question/services/question-delegate';
import { onAppStart } from '@core/utils/feature';
import { AddonQtypeDdwtosHandler } from './services/handlers/ddwtos';

export const AddonQtypeDdwtosModule = makeEnvironmentProviders([
    onAppStart(() => void CoreQuestionDelegate.registerHandler(AddonQtypeDdwtosHandler.instance)),
]);
