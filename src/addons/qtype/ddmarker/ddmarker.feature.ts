/*
 * Gives onAppStart a callback that makes the marker type known to the question delegate, which
 * takes the handler's single instance.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { CoreQuestionDelegate } from '@core/features/question/services/question-delegate';
import { onAppStart } from '@core/utils/feature';
import { AddonQtypeDdMarkerHandler } from './services/handlers/ddmarker';

export const AddonQtypeDdMarkerModule = makeEnvironmentProviders([
    onAppStart(() => void CoreQuestionDelegate.registerHandler(AddonQtypeDdMarkerHandler.instance)),
]);
