import { makeEnvironmentProviders } from '@angular/core';
import { CoreMainMenuTabs } from '@core/services/navigator/main-menu-tabs';
import { CoreMainMenuProvider } from './services/mainmenu';

export const CoreMainMenuModule = makeEnvironmentProviders([
    { provide: CoreMainMenuTabs, useExisting: CoreMainMenuProvider },
]);
