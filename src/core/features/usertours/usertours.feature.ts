import { makeEnvironmentProviders } from '@angular/core';
import { onAppStart } from '@core/utils/feature';
import { CoreUserTours } from './services/user-tours';

export const CoreUserToursModule = makeEnvironmentProviders([onAppStart(() => CoreUserTours.initializeDatabase())]);
