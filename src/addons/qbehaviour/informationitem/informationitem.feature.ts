/*
 * Makes the information item handler known to the behaviour delegate at app start; the component
 * it shows is not loaded by this, only the handler.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { CoreQuestionBehaviourDelegate } from '@core/features/question/services/behaviour-delegate';
import { onAppStart } from '@core/utils/feature';
import { AddonQbehaviourInformationItemHandler } from './services/handlers/informationitem';

export const AddonQbehaviourInformationItemModule = makeEnvironmentProviders([
    onAppStart(() => CoreQuestionBehaviourDelegate.registerHandler(AddonQbehaviourInformationItemHandler.instance)),
]);
