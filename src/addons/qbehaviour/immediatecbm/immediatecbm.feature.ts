/*
 * Registers the immediate CBM handler with the behaviour delegate when the app starts; its
 * instance is first read inside the callback, not while this module loads.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { CoreQuestionBehaviourDelegate } from '@core/features/question/services/behaviour-delegate';
import { onAppStart } from '@core/utils/feature';
import { AddonQbehaviourImmediateCBMHandler } from './services/handlers/immediatecbm';

export const AddonQbehaviourImmediateCBMModule = makeEnvironmentProviders([
    onAppStart(() => CoreQuestionBehaviourDelegate.registerHandler(AddonQbehaviourImmediateCBMHandler.instance)),
]);
