/*
 * Adds the handler for the sites' own style sheets to the style service at app start, so their
 * styles can be applied.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { CoreStyles } from '@core/features/styles/services/styles';
import { onAppStart } from '@core/utils/feature';
import { AddonRemoteThemesHandler } from './services/remotethemes-handler';

export const AddonRemoteThemesModule = makeEnvironmentProviders([
    onAppStart(() => CoreStyles.registerStyleHandler(AddonRemoteThemesHandler.instance)),
]);
