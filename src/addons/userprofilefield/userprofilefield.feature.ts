/*
 * Registers the handlers of these profile field types with the delegate when the app starts. The
 * delegate then asks a handler for the component of a field and for the data to send. The
 * components themselves are loaded later, by the handlers.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { CoreUserProfileFieldDelegate } from '@core/features/user/services/user-profile-field-delegate';
import { onAppStart } from '@core/utils/feature';
import { AddonUserProfileFieldCheckboxHandler } from './services/handlers/checkbox';
import { AddonUserProfileFieldDatetimeHandler } from './services/handlers/datetime';
import { AddonUserProfileFieldMenuHandler } from './services/handlers/menu';
import { AddonUserProfileFieldSocialHandler } from './services/handlers/social';
import { AddonUserProfileFieldTextHandler } from './services/handlers/text';
import { AddonUserProfileFieldTextareaHandler } from './services/handlers/textarea';

/**
 * A new type needs its handler in this list, or the delegate doesn't learn of it from here.
 * Registering happens inside the callback, so importing this constant alone registers nothing.
 */
export const AddonUserProfileFieldModule = makeEnvironmentProviders([
    onAppStart(() =>
        [
            AddonUserProfileFieldCheckboxHandler.instance,
            AddonUserProfileFieldDatetimeHandler.instance,
            AddonUserProfileFieldMenuHandler.instance,
            AddonUserProfileFieldSocialHandler.instance,
            AddonUserProfileFieldTextareaHandler.instance,
            AddonUserProfileFieldTextHandler.instance,
        ].forEach(handler => CoreUserProfileFieldDelegate.registerHandler(handler)),
    ),
]);
