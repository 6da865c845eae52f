import { makeEnvironmentProviders } from '@angular/core';
import { CoreFilterProvider } from './services/filter';
import { CoreFilterDelegateService } from './services/filter-delegate';
import { CoreFilterHelperProvider } from './services/filter-helper';

export const CORE_FILTER_SERVICES = [CoreFilterProvider, CoreFilterDelegateService, CoreFilterHelperProvider];

/** Nothing of its own: each filter is an add-on that registers its handler. */
export const CoreFilterModule = makeEnvironmentProviders([]);
