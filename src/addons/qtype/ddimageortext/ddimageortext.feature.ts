/*
 * Hands onAppStart a callback that registers the handler for this type with the question delegate.
 * The singleton's instance is read when the callback runs.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { CoreQuestionDelegate } from '@core/features/question/services/question-delegate';
import { onAppStart } from '@core/utils/feature';
import { AddonQtypeDdImageOrTextHandler } from './services/handlers/ddimageortext';

export const AddonQtypeDdImageOrTextModule = makeEnvironmentProviders([
    onAppStart(() => void CoreQuestionDelegate.registerHandler(AddonQtypeDdImageOrTextHandler.instance)),
]);
