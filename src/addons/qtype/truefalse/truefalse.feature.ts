/*
 * Registers the true/false handler at app start. The multiple-choice component it shows is
 * imported later, when the delegate asks for it.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { CoreQuestionDelegate } from '@core/features/question/services/question-delegate';
import { onAppStart } from '@core/utils/feature';
import { AddonQtypeTrueFalseHandler } from './services/handlers/truefalse';

export const AddonQtypeTrueFalseModule = makeEnvironmentProviders([
    onAppStart(() => void CoreQuestionDelegate.registerHandler(AddonQtypeTrueFalseHandler.instance)),
]);
