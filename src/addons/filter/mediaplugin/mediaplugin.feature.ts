/*
 * Registers the filter handler when the app starts, and gives the media controllers a function
 * that makes a player for an element.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { setInAppPlayer } from '@core/classes/element-controllers/media-element-controller';
import { CoreFilterDelegate } from '@core/features/filter/services/filter-delegate';
import { onAppStart } from '@core/utils/feature';
import { AddonFilterMediaPluginHandler } from './services/handlers/mediaplugin';

export const AddonFilterMediaPluginModule = makeEnvironmentProviders([
    onAppStart(() => {
        CoreFilterDelegate.registerHandler(AddonFilterMediaPluginHandler.instance);
        setInAppPlayer(async media => {
            // Loaded when a player is asked for, not at start; later calls get the same module.
            const { AddonFilterMediaPluginVideoJS } = await import('./services/videojs');

            return AddonFilterMediaPluginVideoJS.createPlayer(media);
        });
    }),
]);
