/*
 * Registers the interactive countback handler with the behaviour delegate when the app starts,
 * separately from the plain interactive one, as each has its own type.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { CoreQuestionBehaviourDelegate } from '@core/features/question/services/behaviour-delegate';
import { onAppStart } from '@core/utils/feature';
import { AddonQbehaviourInteractiveCountbackHandler } from './services/handlers/interactivecountback';

export const AddonQbehaviourInteractiveCountbackModule = makeEnvironmentProviders([
    onAppStart(() =>
        CoreQuestionBehaviourDelegate.registerHandler(AddonQbehaviourInteractiveCountbackHandler.instance),
    ),
]);
