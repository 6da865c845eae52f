/*
 * Registers the handler of gap texts with the question delegate when the app starts, through an
 * environment provider that the app includes.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { CoreQuestionDelegate } from '@core/features/question/services/question-delegate';
import { onAppStart } from '@core/utils/feature';
import { AddonQtypeGapSelectHandler } from './services/handlers/gapselect';

export const AddonQtypeGapSelectModule = makeEnvironmentProviders([
    onAppStart(() => void CoreQuestionDelegate.registerHandler(AddonQtypeGapSelectHandler.instance)),
]);
