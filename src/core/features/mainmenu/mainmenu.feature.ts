/*
 * Registers the handler of the home page with the main menu's delegate when the app starts, so the
 * menu can offer it.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { onAppStart } from '@core/utils/feature';
import { CoreMainMenuHomeHandler } from './services/handlers/home';
import { CoreMainMenuDelegate } from './services/mainmenu-delegate';

export const CoreMainMenuHomeModule = makeEnvironmentProviders([
    onAppStart(() => CoreMainMenuDelegate.registerHandler(CoreMainMenuHomeHandler.instance)),
]);
